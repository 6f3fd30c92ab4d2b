import type { ReactNode } from 'react'

/** The page around a report that is opened by its link, outside the workspace. */
export function PublicFrame({ children }: { children: ReactNode }) {
  return (
    <div className="min-h-screen bg-canvas">
      <main className="mx-auto grid max-w-240 grid-cols-1 gap-4 px-4 py-8">{children}</main>
    </div>
  )
}
