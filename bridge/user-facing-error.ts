/**
 * A failure that the user should know: a code in upper snake case and a fixed Chinese message.
 * Only this kind keeps both on its way to the console; anything else becomes its channel's general
 * failure, so that no address, cookie or server text slips through.
 */
export class UserFacingError extends Error {
  readonly code: string

  constructor(code: string, message: string, options?: ErrorOptions) {
    super(message, options)
    // Outside of the code it is known by this name.
    this.name = 'CredentialVaultError'
    this.code = code
  }
}
