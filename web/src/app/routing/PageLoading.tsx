const TEXT = '页面加载中…'

/** Stands in for a page that has no layout around it. */
export function PageLoading() {
  return (
    <div className="muted grid min-h-screen place-items-center" role="status">
      {TEXT}
    </div>
  )
}

/** Stands in for a page inside the workspace. */
export function ContentLoading() {
  return (
    <div className="muted py-12 text-center" role="status">
      {TEXT}
    </div>
  )
}
