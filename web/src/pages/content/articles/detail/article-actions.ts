import { ConsoleApi } from '../../../../api/index.ts'
import { ApiError } from '../../../../api/request.ts'
import { isOutdated, mayHaveHappened } from '../../../../api/write-outcome.ts'
import type { ArticleRecord } from '../../../../contracts/content/article.ts'
import type { ConfirmRequest } from '../../../../ui/dialogs/ConfirmDialog.tsx'
import { isLocked } from '../article-state.ts'

export interface ArticleAction {
  label: string
  deletes?: boolean
  /** Ends a release, and with it the lock on the text. */
  takesBack?: boolean
  isShown: boolean
  isAllowed: boolean
  question?: ConfirmRequest
  send: (articleId: string) => Promise<unknown>
  success: string
}

/** The ways to release an article, take it back or delete it. */
export function articleActions(article: ArticleRecord): ArticleAction[] {
  const { clientConfirmed, websitePublished } = article
  const actions: ArticleAction[] = [
    {
      label: '同步到桌面端',
      isShown: true,
      isAllowed: !clientConfirmed,
      send: ConsoleApi.confirmArticle,
      success: '已同步到桌面端，可在客户端读取',
    },
    {
      label: '撤回同步',
      takesBack: true,
      isShown: clientConfirmed && !websitePublished,
      isAllowed: true,
      question: {
        title: '撤回桌面端同步',
        message:
          '撤回桌面端同步？撤回后客户端将不再列出此文；若仍有进行中、已发表或待核实的发布任务则无法撤回。',
        confirmLabel: '确认撤回',
      },
      send: ConsoleApi.unconfirmArticle,
      success: '已撤回桌面端同步',
    },
    {
      label: '推送到官网',
      isShown: true,
      isAllowed: !websitePublished,
      send: ConsoleApi.pushWebsite,
      success: '已推送到官网',
    },
    {
      label: '从官网撤下',
      takesBack: true,
      isShown: websitePublished,
      isAllowed: true,
      question: {
        title: '从官网撤下文章',
        message: '从官网撤下这篇文章？撤下后可再次编辑或删除（若尚未同步桌面端）。',
        confirmLabel: '确认撤下',
      },
      send: ConsoleApi.unpublishWebsite,
      success: '已从官网撤下',
    },
    {
      label: '删除草稿',
      deletes: true,
      isShown: true,
      isAllowed: !isLocked(article),
      question: {
        title: '删除未同步草稿',
        message: '删除这篇未同步草稿？',
        confirmLabel: '确认删除',
        danger: true,
      },
      send: deleteArticle,
      success: '已删除草稿',
    },
  ]
  return actions.filter(({ isShown }) => isShown)
}

/** When the answer is lost, only a look can tell that the article has gone. */
async function deleteArticle(articleId: string): Promise<void> {
  try {
    await ConsoleApi.deleteArticle(articleId)
  } catch (failure) {
    const isOpen = mayHaveHappened(failure) || isOutdated(failure)
    if (!isOpen || !(await isGone(articleId))) throw failure
  }
}

function isGone(articleId: string): Promise<boolean> {
  return ConsoleApi.getArticle(articleId).then(
    () => false,
    (error) => error instanceof ApiError && error.status === 404,
  )
}
