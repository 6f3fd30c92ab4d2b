import { enclosedValue } from './enclosed-value.ts'
import { overlappingValues } from './overlapping-values.ts'

/** Where a value ends: the place behind it, or undefined when it isn't over before the limit. */
export type FindEnd = (text: string, from: number, limit: number) => number | undefined

/** One kind of secret that pages hold. */
export interface SecretRule {
  /** How it begins. Pages choose the text, so nothing here may look at the same place twice. */
  opening: RegExp
  /** What takes its place; undefined when it is no secret after all. */
  replace: (opening: RegExpExecArray) => { by: string; findEnd: FindEnd } | undefined
}

const BLANKS = String.raw`\s{0,999}`
/** Within scripts and attributes the quotes of a text are escaped. */
const QUOTE = String.raw`(?:\\{0,7}["'\x60]|&quot;)`
const IS = `${BLANKS}[:=：]${BLANKS}`

/** Blanks stand for "_", "-" or nothing. */
const names = (...list: string[]): string => `(?:${list.join('|').replaceAll(' ', '[_-]?')})`

const SECRET_NAMES = names(
  'password(?: hash)?',
  'passwd',
  'pwd',
  '(?:(?:access|refresh|csrf|id|auth|api) )?token',
  '(?:proxy )?authorization',
  'api key',
  'client secret',
  'private key',
  'secret(?: id| key)?',
  'session (?:id|key|token)',
  'ticket',
  '密码',
  '令牌',
  '凭证',
)
const COOKIE_NAMES = names('set cookie', 'cookies?')
/** These name a secret at the end of a longer name too, but then only before a text in quotes. */
const NAME_ENDINGS = names(
  'token',
  'password',
  'passwd',
  'cookie',
  'authorization',
  'session id',
  'secret',
  'ticket',
)

const SECRET_NAME = String.raw`(?<!\w(?=\w))(?:(?<cookie>${COOKIE_NAMES})|${SECRET_NAMES})`
const QUOTED_ENDING = `${NAME_ENDINGS}${QUOTE}?${IS}(?=${QUOTE})`

const ENCLOSED = /["'`{[]/uy
const QUOTED = new RegExp(QUOTE, 'uy')
const VALUE_END = /[\r\n,;}\]<>]/gu
/**
 * A header's cookies have a ";" between them and end with its line. The line of a packed script is all
 * of it, so a cookie in its code must not end there.
 */
const HEADER_COOKIE = /[\w!#$%&'*+.^`|~-]{1,256}(?:=(?![=>])|; )/uy
const COOKIES_END = /[\r\n<]/gu
const KEY_BEGIN = /-----BEGIN [^\r\n-]{0,40}PRIVATE KEY[^\r\n-]{0,40}-----/uy
const KEY_END = /-----END [^\r\n-]{0,40}PRIVATE KEY[^\r\n-]{0,40}-----/gu
const PARAMETER_END = /[\s<>"']/gu
/** An address without quotes may run into the next statement, whose secret must keep its name. */
const ADDRESS_END = new RegExp(
  String.raw`${PARAMETER_END.source}|[;,({][\w$.-]{0,64}${QUOTED_ENDING}`,
  'gi',
)

/**
 * In this order: each rule sees what the one before has left. Patterns that ignore case go without the
 * "u" flag, with which they take three times as long.
 */
export const SECRETS: readonly SecretRule[] = [
  namedValues(`${SECRET_NAME}["']?${IS}`),
  {
    opening: new RegExp(KEY_BEGIN, 'gu'),
    replace: () => ({ by: '[PRIVATE_KEY_REDACTED]', findEnd: through(KEY_END) }),
  },
  {
    opening: /https?:(?:\\{0,7}\/){2}(?=[^\s<>"'])/gi,
    replace: ({ input, index }) => ({ by: bareAddress(input, index), findEnd: upTo(ADDRESS_END) }),
  },
  {
    // The rest is optional, so that a long word without it is passed over once.
    opening: /\bey[IJ][\w-]+(?:\.[\w-]+\.[\w-]+)?/gu,
    replace: ([token]) =>
      token.includes('.') ? { by: '[JWT_REDACTED]', findEnd: upTo(/[^\w-]/gu) } : undefined,
  },
  {
    opening: /\bBearer\s{1,999}(?=[\w.~+/-])/gi,
    replace: () => ({ by: 'Bearer [REDACTED]', findEnd: upTo(/[^\w.~+/=-]/gu) }),
  },
  // Longer names and escaped ones come only now: what they take for a value may hold any of the above.
  namedValues(`${SECRET_NAME}${QUOTE}?${IS}|${QUOTED_ENDING}`),
  {
    opening:
      /[?&](?:amp;)?(?:token|access_token|csrf|ticket|sid|session|auth|key|code|sign|signature)=(?=[^\s"'<>])/gi,
    replace: ([parameter]) => ({ by: `${parameter}[REDACTED]`, findEnd: upTo(PARAMETER_END) }),
  },
  {
    // WeChat's back office hands its scripts the login's token, a number in quotes, as `t`.
    opening: /\bt["']? ?: ?["'](?=\d{6})/gu,
    replace: ([name]) => ({ by: `${name}[REDACTED]`, findEnd: upTo(/\D/gu) }),
  },
]

function namedValues(pattern: string): SecretRule {
  const opening = new RegExp(pattern, 'gi')
  return {
    opening,
    replace: (name) => ({
      by: `${name[0]}"[REDACTED]"`,
      findEnd: overlappingValues(name, opening, valueEnds),
    }),
  }
}

/** Every way to read the value behind a name; the longest holds. */
function valueEnds({ 0: opening, input, index, groups }: RegExpExecArray): FindEnd[] {
  const startsWith = (form: RegExp): boolean => {
    form.lastIndex = index + opening.length
    return form.test(input)
  }
  if (startsWith(ENCLOSED)) return [enclosedValue()]
  const bare = upTo(VALUE_END)
  if (startsWith(QUOTED)) return [bare, enclosedValue()]
  // Without its first line, the rule for private keys would no longer know the rest.
  if (startsWith(KEY_BEGIN)) return [bare, through(KEY_END)]
  return groups?.cookie && startsWith(HEADER_COOKIE) ? [bare, upTo(COOKIES_END)] : [bare]
}

const MAX_ADDRESS = 8192
const PATH_END = new RegExp(`[?#]|${ADDRESS_END.source}`, 'i')

/** The address that begins here, without login, query and fragment. */
function bareAddress(text: string, start: number): string {
  const [address = ''] = text.slice(start, start + MAX_ADDRESS).split(PATH_END, 1)
  const plain = address.replace(/\\+\//gu, '/')
  if (address.length === MAX_ADDRESS || !URL.canParse(plain)) return '[URL_REDACTED]'
  const url = new URL(plain)
  url.username = ''
  url.password = ''
  return url.href
}

function upTo(end: RegExp): FindEnd {
  return (text, from, limit) => {
    end.lastIndex = from
    const found = end.exec(text)
    return found && found.index < limit ? found.index : undefined
  }
}

function through(end: RegExp): FindEnd {
  return (text, from, limit) => {
    end.lastIndex = from
    const found = end.exec(text)
    return found && found.index < limit ? end.lastIndex : undefined
  }
}
