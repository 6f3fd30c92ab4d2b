import { OfficialMediaApi } from '../../../api/official-media.ts'
import { asObject, numberOr } from '../../../contracts/readers.ts'
import type { Step } from '../../../session/session-scope.ts'

interface BulkEnabling {
  label: string
  /** The supplier's categories, which are finer than the catalogue's. */
  categories: string[]
  success: (counts: number[]) => string
}

export const BULK_ENABLINGS: readonly BulkEnabling[] = [
  {
    label: '启用可投递自媒体',
    categories: ['wemedia'],
    success: ([count]) =>
      `已启用 ${count} 个可接口投递的纯自媒体（Cid=2）资源，并补全具体自媒体平台名称。`,
  },
  {
    label: '启用公众号/微博',
    categories: ['wechat', 'weibo'],
    success: ([wechat, weibo]) =>
      `已启用 ${wechat} 个公众号与 ${weibo} 个微博可投递资源（如需补全普条/转发/任务等多版位价格，请再点击「同步目录」）。`,
  },
  {
    label: '启用小红书/短视频',
    categories: ['xiaohongshu', 'short_video'],
    success: ([notes, videos]) =>
      `已启用 ${notes} 个小红书（含图文/视频笔记）与 ${videos} 个短视频可接口投递资源。`,
  },
]

/** Enables what the supplier can deliver, one category after the other, and says how much. */
export async function enableDeliverableMedia(
  { categories, success }: BulkEnabling,
  step: Step,
  signal: AbortSignal,
): Promise<string> {
  const counts = []
  for (const category of categories) {
    const reply = await step(() => OfficialMediaApi.enableDeliverable({ category }, signal))
    counts.push(numberOr(asObject(reply).enabled, 0))
  }
  return success(counts)
}
