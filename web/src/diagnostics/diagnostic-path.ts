import { redactDiagnosticText } from './redaction.ts'

/** The path of an address, without query, tokens and identifiers. */
export function diagnosticPath(address: string): string {
  const base = 'https://console.invalid'
  if (!URL.canParse(address, base)) return '/'
  return redactDiagnosticText(new URL(address, base).pathname)
    .replace(/\/[\da-f]{8}-[\da-f-]{27,}[^/]*/giu, '/:id')
    .replace(/\/[\w.=-]{48,}(?=\/|$)/gu, '/:id')
    .slice(0, 500)
}
