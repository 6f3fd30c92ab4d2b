import { setImmediate } from 'node:timers/promises'
import { beforeCharacter, LongText, PIECE_CHARS, piecesOf } from './long-text.ts'
import { SECRETS, type FindEnd, type SecretRule } from './secret-rules.ts'

/**
 * What follows a place is known at least this far before the place is judged. No opening of a secret
 * is longer, nor any token that a service would take.
 */
export const LOOKAHEAD_CHARS = 8 * 1024

/**
 * Takes secrets out of a page's markup and scripts. The text flows through in pieces, so that the
 * host goes on working beside it, and each rule sees what the one before has left.
 */
export async function redactBundleText(source: string | AsyncIterable<string>): Promise<LongText> {
  const redacted = new LongText()
  const passes = SECRETS.map((rule) => new RedactionPass(rule))
  const flow = async (piece: string, last = false): Promise<void> => {
    redacted.add(passes.reduce((text, pass) => pass.take(text, last), piece))
    await setImmediate()
  }
  let gathered = ''
  for await (const text of typeof source === 'string' ? [source] : source) {
    gathered += text
    if (gathered.length < PIECE_CHARS) continue
    for (const piece of piecesOf(gathered)) await flow(piece)
    gathered = ''
  }
  await flow(gathered, true)
  return redacted
}

class RedactionPass {
  private readonly rule: SecretRule
  /** Not yet judged, behind the last character that was: an opening may depend on it. */
  private text = ' '
  /** Set within a secret. */
  private findEnd: FindEnd | undefined

  constructor(rule: SecretRule) {
    this.rule = rule
  }

  /** Takes the next piece and gives back what is settled by now. */
  take(piece: string, last: boolean): string {
    const text = this.text + piece
    const limit = last ? text.length : beforeCharacter(text, text.length - LOOKAHEAD_CHARS)
    let settled = ''
    let place = 1
    while (place < limit) {
      if (this.findEnd) {
        const end = this.findEnd(text, place, limit)
        if (end !== undefined) this.findEnd = undefined
        place = end ?? limit
      } else {
        const opening = this.find(text, place, limit)
        settled += text.slice(place, opening?.index ?? limit)
        place = limit
        if (opening) {
          const replacement = this.rule.replace(opening)
          settled += replacement?.by ?? opening[0]
          place = opening.index + opening[0].length
          this.findEnd = replacement?.findEnd
        }
      }
    }
    this.text = text.slice(place - 1)
    return settled
  }

  private find(text: string, from: number, limit: number): RegExpExecArray | undefined {
    const { opening } = this.rule
    opening.lastIndex = from
    const found = opening.exec(text)
    return found && found.index < limit ? found : undefined
  }
}
