/** Which page function answers which command. A signed pack may replace each under its name. */
import { isRecord } from '#bridge/shapes.ts'
import { XIAOHONGSHU } from '../../core/settings/platforms.ts'
import { isSourcePreview } from '../../publishing/window/commands/xiaohongshu-commands.ts'
import { FINAL_FORM_ISOLATED_COMMANDS } from './final-form/final-form-commands.ts'
import { LAYOUT_ISOLATED_COMMANDS } from './layout/layout-commands.ts'
import { RECEIPT_ISOLATED_COMMANDS } from './receipt/receipt-pages.ts'
import { XIAOHONGSHU_TRAITS } from './xiaohongshu-commands.ts'
import { sanitizeXiaohongshuImageModel } from './source/image-model.ts'
import readXiaohongshuImageModel from './source/page/image-model.page.ts?page'
import xiaohongshuEditorCommand from './source/page/source-editor.page.ts?page'

const XIAOHONGSHU_ISOLATED_COMMANDS: Readonly<Record<string, string>> = {
  ...LAYOUT_ISOLATED_COMMANDS,
  ...FINAL_FORM_ISOLATED_COMMANDS,
  ...RECEIPT_ISOLATED_COMMANDS,
}

export const XIAOHONGSHU_PAGES = {
  platformKey: 'xiaohongshu',
  name: '小红书',
  errorPrefix: 'XHS',
  commandFunction: xiaohongshuEditorCommand,
  commands: XIAOHONGSHU_TRAITS,
  commandHosts: [XIAOHONGSHU.creatorHost, XIAOHONGSHU.noteHost],
  handoffTexts: { XHS_PUBLICATION_UNCONFIRMED: { title: '请确认发布结果' } },
  loadTimeoutMs: 90_000,
  readPageData: readXiaohongshuImageModel,
  modelCommand,
  parsePageData: sanitizeXiaohongshuImageModel,
  isolatedCommands: XIAOHONGSHU_ISOLATED_COMMANDS,
} as const

/** Only some commands need the editor's model, and not always the same part of it. */
function modelCommand(name: string, input: object): string | undefined {
  if (isSourcePreview(name)) return name
  const inAttempt = isRecord(input) && Boolean(input.sourceAttempt)
  if (name === 'source-check' || (name === 'image' && inAttempt)) return 'read-source-model'
  if (name !== 'imageConfirm' && name !== 'image-recovery') return undefined
  return inAttempt ? 'read-source-model' : 'read-model'
}
