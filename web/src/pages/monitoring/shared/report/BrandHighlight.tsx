/** A text with the first mention of a brand marked, in whatever case it is written. */
export function BrandHighlight({ text, brand }: { text: string; brand: string }) {
  const literal = brand.replace(/[\\^$.*+?()[\]{}|]/gu, '\\$&')
  const start = brand ? text.search(new RegExp(literal, 'iu')) : -1
  const end = start + brand.length
  return (
    <span className="whitespace-pre-line wrap-anywhere">
      {start < 0 ? (
        text
      ) : (
        <>
          {text.slice(0, start)}
          <mark>{text.slice(start, end)}</mark>
          {text.slice(end)}
        </>
      )}
    </span>
  )
}
