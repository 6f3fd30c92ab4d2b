/** A stand-in of one outside site: its pages and interfaces under the site's real host names. */
export interface Site {
  hosts: readonly string[]
  fetch(request: Request): Response | Promise<Response>
  /** Ends the login with which this request comes. */
  endSession?(request: Request): void
}

/** Thrown where an answer is to break off once it has begun. */
export class AnswerLost extends Error {}

/** Thrown where the connection is to end before any answer. */
export class ConnectionEnded extends Error {}

/** The same by a reset, which browsers tell apart from an orderly end. */
export class ConnectionReset extends ConnectionEnded {}
