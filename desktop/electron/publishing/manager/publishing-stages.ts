import type { PublishingStage } from '#bridge/publishing-snapshot.ts'

interface StageRow {
  /** How much of the whole is done by then. */
  progress: number
  /** What the user is told. */
  text: string
  /**
   * Who has to go on. Until then the task gives back the input slot and its time stands still. `by-hand`:
   * a person, if it is they who publish; an automatic run goes on by itself, so its time runs.
   */
  waitsFor?: 'person' | 'platform' | 'by-hand'
  /** How long it may stand still before we want to hear of it, where that is not a minute. */
  stallMs?: number
}

export const STAGES: Readonly<Record<PublishingStage, StageRow>> = {
  opening: { progress: 5, text: '正在打开{platform}编辑器' },
  login: {
    progress: 5,
    text: '请在{platform}窗口完成登录，并核对所选账号',
    waitsFor: 'person',
    stallMs: 90_000,
  },
  'account-action': {
    progress: 5,
    text: '请在{platform}完成账号资料、认证或等待入驻审核；完成后自动继续，其他任务不受影响',
    waitsFor: 'person',
    stallMs: Infinity,
  },
  writing: { progress: 20, text: '正在填写标题和正文' },
  images: { progress: 40, text: '正在上传并核对正文配图', stallMs: 90_000 },
  cover: { progress: 55, text: '正在从图片库或正文选择封面' },
  saving: { progress: 60, text: '正在重新打开草稿，核对实际保存的内容' },
  'platform-fields': {
    progress: 70,
    text: '请在{platform}补全必填字段和封面，核对摘要及关键词',
    waitsFor: 'person',
    stallMs: Infinity,
  },
  'ai-declaration': {
    progress: 75,
    text: '请在{platform}选择 AI 创作声明；确认选中后再发布',
    waitsFor: 'by-hand',
  },
  'platform-review': {
    progress: 80,
    text: '请核对{platform}账号、全文和配图，在{platform}窗口确认发布',
    waitsFor: 'by-hand',
  },
  'platform-declaration': { progress: 80, text: '正在确认{platform}发布功能使用声明' },
  'admin-scan': {
    progress: 80,
    text: '请使用公众号管理员微信扫码，并在手机上确认；完成后自动继续',
    waitsFor: 'person',
    stallMs: Infinity,
  },
  verification: {
    progress: 80,
    text: '请在{platform}窗口手动完成安全验证，完成后自动继续核对',
    waitsFor: 'person',
    stallMs: Infinity,
  },
  'pending-review': {
    progress: 90,
    text: '{platform}已接收投稿，正在审核中；请等待审核，不要重复发布',
    waitsFor: 'platform',
    stallMs: Infinity,
  },
  'content-changed': {
    progress: 80,
    text: '{platform}内容核对未通过，请打开平台窗口检查标题、正文和全部配图；先保留草稿，再返回 VYR 重新审核',
    waitsFor: 'by-hand',
  },
  'result-link': {
    progress: 90,
    text: '已在平台点击确认，请核对审核结果，并在平台窗口打开这篇文章的公开全文',
    waitsFor: 'platform',
    stallMs: 30_000,
  },
  verifying: {
    progress: 90,
    text: '正在核对公开文章地址和完整内容',
    waitsFor: 'platform',
    stallMs: 30_000,
  },
}

/** Whom a task in this stage waits for, if anybody. */
export function awaitedInStage(
  stage: PublishingStage,
  { isByHand }: { isByHand: boolean },
): 'person' | 'platform' | undefined {
  const { waitsFor } = STAGES[stage]
  if (waitsFor !== 'by-hand') return waitsFor
  return isByHand ? 'person' : undefined
}

export function publishingStallMs(stage: string): number {
  const row: StageRow | undefined = Object.hasOwn(STAGES, stage)
    ? STAGES[stage as PublishingStage]
    : undefined
  return row?.stallMs ?? 60_000
}
