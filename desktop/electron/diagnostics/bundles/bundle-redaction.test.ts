import { expect, test } from 'vitest'
import { LOOKAHEAD_CHARS, redactBundleText } from './bundle-redaction.ts'
import { PIECE_CHARS } from './long-text.ts'
import { countTurns } from '../testing.ts'

const redact = async (text: string): Promise<string> =>
  (await redactBundleText(text)).pieces.map(String).join('')

test.each([
  ['a header up to the next', 'Authorization: Basic YWJj, q=1', 'Authorization: "[REDACTED]", q=1'],
  ['all cookies of a line', 'Cookie: a=1; SESSDATA=x\nHost: y', 'Cookie: "[REDACTED]"\nHost: y'],
  [
    'cookies that a script sets, and no more of the script',
    'document.cookie=n+"="+v;go({cookie:v,next:1})',
    'document.cookie="[REDACTED]";go({cookie:"[REDACTED]",next:1})',
  ],
  [
    'a value in quotes',
    String.raw`{"access_token":"a\"b","c":1}`,
    '{"access_token":"[REDACTED]","c":1}',
  ],
  [
    'a value in brackets',
    `{"cookies": {"a": "}", b: ['x']}, "c": 1}`,
    '{"cookies": "[REDACTED]", "c": 1}',
  ],
  ['a value up to the tag', '<b>api_key = abc</b>', '<b>api_key = "[REDACTED]"</b>'],
  [
    "the token of WeChat's back office, and nothing else of that name",
    'data: { t: "1234567890" }, a = { t: "12", at: "1234567" }',
    'data: { t: "[REDACTED]" }, a = { t: "12", at: "1234567" }',
  ],
  ['a Chinese name', '<p>QQ密码：a-1</p>', '<p>QQ密码："[REDACTED]"</p>'],
  [
    'the end of a longer name',
    `xsrfToken = 'abc', token_count`,
    `xsrfToken = "[REDACTED]", token_count`,
  ],
  [
    'texts within a text',
    String.raw`parse("{\"token\":\"a\\\"b\",\"c\":1}")`,
    String.raw`parse("{\"token\":"[REDACTED]",\"c\":1}")`,
  ],
  [
    'texts within an attribute',
    '<i data-a="{&quot;token&quot;:&quot;abc&quot;,&quot;c&quot;:1}">',
    '<i data-a="{&quot;token&quot;:"[REDACTED]",&quot;c&quot;:1}">',
  ],
  [
    'what an address tells of the reader',
    '<a href="HTTPS://me:abc@a.example/b?q=1#c"> "https:\\/\\/a.example\\/b?q=1"',
    '<a href="https://a.example/b"> "https://a.example/b"',
  ],
  [
    'the statement that an address runs into',
    `https://a.example/b?q=1;my_token='abc' https://a.example/b;my_token='abc'`,
    'https://a.example/b;my_token="[REDACTED]" https://a.example/b;my_token="[REDACTED]"',
  ],
  ['an address that is none', 'at http://[abc] now', 'at [URL_REDACTED] now'],
  ['no address that a script puts together', 'a="https://"+b', 'a="https://"+b'],
  [
    'a parameter of a path',
    `<a href='/a?b=1&amp;sign=abc'>`,
    `<a href='/a?b=1&amp;sign=[REDACTED]'>`,
  ],
  ['a signed token', 'x eyJhbGciOi.eyJzdWIi.abc-_ y', 'x [JWT_REDACTED] y'],
  ['a bearer', 'bearer  abc.def== z', 'Bearer [REDACTED] z'],
  [
    'a private key',
    'a -----BEGIN RSA PRIVATE KEY-----\nabc\n-----END RSA PRIVATE KEY----- b',
    'a [PRIVATE_KEY_REDACTED] b',
  ],
  ['nothing else', 'tokens = eyJ, a.b.c ? x : cookieless', 'tokens = eyJ, a.b.c ? x : cookieless'],
])('redacts %s', async (_what, text, redacted) => {
  expect(await redact(text)).toBe(redacted)
})

test.each([
  'u+="&xsec_token="+t;var c={access_token:"SECRET"}',
  'u+="&token="+t;var c={access_token:"SECRET"}',
  'u+="&xsec_token="+t;var c={xsrfToken:"SECRET"}',
  String.raw`href=\"/x?ticket=\">…{password:\"SECRET\"}`,
  String.raw`{password:\"a,SECRET\"}`,
  'https://a.example/#b,f({xsrfToken : "SECRET"})',
  'Cookie: flag; SESSDATA=SECRET',
  'Cookie: a=1; token="a<SECRET"',
  'signSecret="-----BEGIN PRIVATE KEY-----"+"SECRET"+"-----END PRIVATE KEY-----"',
  'private_key: -----BEGIN PRIVATE KEY-----\nSECRET\n-----END PRIVATE KEY-----',
  `${'token=['.repeat(40)}${']'.repeat(39)},SECRET]`,
])('a secret does not hide behind its neighbour in %s', async (text) => {
  expect(await redact(text)).not.toContain('SECRET')
})

test('finds a secret wherever the text is cut', async () => {
  const secret = 'token="+a+{pwd:"planted"; Bearer planted https://a.example/?planted 😀'
  // A piece is judged up to the lookahead's beginning, so that is a cut as well.
  const cuts = [PIECE_CHARS, PIECE_CHARS - LOOKAHEAD_CHARS]
  for (const before of cuts.flatMap((cut) => Array.from(secret, (_, inside) => cut - inside))) {
    const text = `${'-'.repeat(before)}${secret}${'-'.repeat(PIECE_CHARS)}`
    const redacted = await redact(text)
    expect(redacted.replaceAll('-', '')).toBe(
      'token="[REDACTED]"; Bearer [REDACTED] https://a.example/ 😀',
    )
  }
})

// Each is made to be looked at again and again.
test.each(['token ', 'token=', 'token="', 'token={', 'eyJa.', 'https://', '-----BEGIN '])(
  'takes 32 MiB of %j in its stride',
  async (unit) => {
    const text = Buffer.alloc(32 * 1024 * 1024, unit).toString()
    const turns = await countTurns(() => redactBundleText(text))
    expect(turns).toBeGreaterThan(text.length / PIECE_CHARS / 2)
  },
  60_000,
)
