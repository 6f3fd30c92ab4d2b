/** Markup that we wrote. Whatever else is put into an `html` template is text. */
export class Markup {
  readonly source: string

  constructor(source: string) {
    this.source = source
  }
}

type Part = Markup | readonly Markup[] | string | number | null | undefined

const ENTITIES: Record<string, string> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&#39;',
}

/** A template in which no value can be left unescaped by mistake. */
export function html(texts: TemplateStringsArray, ...parts: Part[]): Markup {
  return new Markup(String.raw({ raw: texts }, ...parts.map(write)))
}

function write(part: Part): string {
  if (part instanceof Markup) return part.source
  return Array.isArray(part) ? part.map(write).join('') : escapeHtml(part)
}

function escapeHtml(value: unknown): string {
  return String(value ?? '').replace(/[&<>"']/gu, (sign) => ENTITIES[sign] ?? sign)
}
