/** The entries of a select, from a table of labels by value. */
export function Options({ labels }: { labels: Readonly<Record<string, string>> }) {
  return Object.entries(labels).map(([value, label]) => (
    <option key={value} value={value}>
      {label}
    </option>
  ))
}

/** A log is text that anybody may have written: it is never read as markup. */
export function LogText({ children }: { children: string }) {
  return (
    <pre className="vyr-evidence cap max-h-64 overflow-auto font-mono whitespace-pre-wrap wrap-anywhere">
      {children}
    </pre>
  )
}
