/** A log is text that anybody may have written: it is never read as markup. */
export function LogText({ children }: { children: string }) {
  return (
    <pre className="vyr-evidence cap max-h-64 overflow-auto font-mono whitespace-pre-wrap wrap-anywhere">
      {children}
    </pre>
  )
}
