import { isPublishId, isSha256 } from '#bridge/identifiers.ts'
import { oneOf } from '#bridge/shapes.ts'
import { ensure, isCanonicalTime, pick, whole, type Shape } from '../readers.ts'

const PREVIEW = {
  timeZone: oneOf(['Asia/Shanghai']),
  /** Sent back with the creation, so that nothing is created that the user hasn't seen. */
  review: isSha256,
  taskCount: whole(0, 100),
  /** Targets that have a task already. */
  skipped: whole(0, 100),
  rows: (value: unknown): value is unknown[] => Array.isArray(value) && value.length <= 50,
}

const ROW = {
  articleId: isPublishId,
  scheduledAt: isCanonicalTime,
  /** How many accounts the article goes to. */
  targetCount: whole(1, 50),
}

/** When the service would publish each article of a batch schedule. */
export interface SchedulePreview extends Omit<Shape<typeof PREVIEW>, 'rows'> {
  rows: Shape<typeof ROW>[]
}

export function parseSchedulePreview(value: unknown): SchedulePreview {
  const preview = pick(value, PREVIEW, '分批排期预览无效')
  const { taskCount, skipped } = preview
  ensure(taskCount + skipped <= 100, '分批排期预览无效')
  const rows = preview.rows.map((row) => pick(row, ROW, '分批排期预览条目无效'))
  const articles = new Set(rows.map(({ articleId }) => articleId))
  const targets = rows.reduce((sum, { targetCount }) => sum + targetCount, 0)
  const isInOrder = rows.every(
    ({ scheduledAt }, index) => index === 0 || rows[index - 1]!.scheduledAt <= scheduledAt,
  )
  ensure(
    articles.size === rows.length && targets === taskCount && isInOrder,
    '分批排期预览数量或顺序不一致',
  )
  return { ...preview, rows }
}
