import { createHash } from 'node:crypto'

/** What the host handles between two turns of its event loop. */
export const PIECE_CHARS = 32 * 1024

/**
 * A text of up to a hundred megabytes, kept in pieces. Joined it would have to be copied as a whole,
 * and as strings it would be moved about by the garbage collector; both would hold up the host.
 */
export class LongText {
  /** In UTF-8, each ending with a whole character. */
  readonly pieces: Buffer[] = []
  /** In UTF-16 units. */
  length = 0
  bytes = 0
  private readonly hash = createHash('sha256')

  /** Takes the next piece, which must not end within a character. */
  add(piece: string): void {
    if (piece === '') return
    const bytes = Buffer.from(piece)
    this.pieces.push(bytes)
    this.length += piece.length
    this.bytes += bytes.length
    this.hash.update(bytes)
  }

  /** Of the text as it stands now. */
  sha256(): string {
    return this.hash.copy().digest('hex')
  }
}

/** Cuts a text into pieces, between its characters. */
export function* piecesOf(text: string): Generator<string> {
  for (let start = 0; start < text.length;) {
    const end = beforeCharacter(text, start + PIECE_CHARS)
    yield text.slice(start, end)
    start = end
  }
}

/** The place itself, or one earlier where a character of two units would be cut. */
export function beforeCharacter(text: string, place: number): number {
  const unit = text.charCodeAt(place)
  return unit >= 0xdc00 && unit <= 0xdfff ? place - 1 : place
}

/** The JSON form of a value in pieces, long texts within it included. */
export function* jsonPieces(value: unknown): Generator<string> {
  let piece = ''
  for (const token of jsonTokens(value)) {
    piece += token
    if (piece.length < PIECE_CHARS) continue
    yield piece
    piece = ''
  }
  yield piece
}

function* jsonTokens(value: unknown): Generator<string> {
  if (value instanceof LongText || typeof value === 'string') {
    yield '"'
    for (const piece of typeof value === 'string' ? piecesOf(value) : value.pieces) {
      yield JSON.stringify(piece.toString()).slice(1, -1)
    }
    yield '"'
  } else if (Array.isArray(value)) {
    yield '['
    for (const [index, item] of value.entries()) {
      if (index > 0) yield ','
      yield* jsonTokens(item)
    }
    yield ']'
  } else if (typeof value === 'object' && value !== null) {
    yield '{'
    let separator = ''
    for (const [name, member] of Object.entries(value)) {
      if (member === undefined) continue
      yield `${separator}${JSON.stringify(name)}:`
      yield* jsonTokens(member)
      separator = ','
    }
    yield '}'
  } else {
    yield JSON.stringify(value) ?? 'null'
  }
}
