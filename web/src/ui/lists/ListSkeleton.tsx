interface ListSkeletonProps {
  variant?: 'rows' | 'grid'
  count?: number
  label?: string
}

/** Stands in the shape of the rows while a list loads for the first time. */
export function ListSkeleton({
  variant = 'rows',
  count = 4,
  label = '正在加载',
}: ListSkeletonProps) {
  const blocks = Array.from({ length: count }, (_, index) => index)
  return (
    <div
      role="status"
      aria-busy="true"
      aria-label={label}
      className={variant === 'grid' ? 'grid grid-cols-2 lg:grid-cols-3 xl:grid-cols-4' : undefined}
    >
      {blocks.map((index) => (
        <div key={index} className="vyr-skeleton" aria-hidden="true">
          {variant === 'grid' ? (
            <>
              <div className="vyr-skeleton-thumb" />
              <div className="vyr-skeleton-bar" style={{ width: '72%' }} />
              <div className="vyr-skeleton-bar" style={{ width: '48%' }} />
            </>
          ) : (
            <>
              <div className="vyr-skeleton-bar-lg" style={{ width: index % 2 ? '56%' : '42%' }} />
              <div className="vyr-skeleton-bar" style={{ width: index % 2 ? '68%' : '82%' }} />
            </>
          )}
        </div>
      ))}
    </div>
  )
}
