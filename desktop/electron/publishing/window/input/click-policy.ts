import type { PlatformKey } from '#bridge/platforms.ts'
import { isRecord, isText } from '#bridge/shapes.ts'
import { parseBox } from '../../../assist/assist-answers.ts'

/** Which commands may lead to a native click, and what their answer must say. No pack can add to it. */

interface ClickRule {
  action: string
  /** Where none is fixed, the page's own is passed on. */
  step?: string
}

/** In pixels of the window's content area. */
export interface ClickPoint extends ClickRule {
  x: number
  y: number
}

export interface ClickArea {
  platformKey: PlatformKey
  width: number
  height: number
  zoom?: number
}

type ClickRules = Readonly<Record<string, ClickRule>>

const COMMON_CLICKS: ClickRules = {
  'submit-target': { action: 'submit' },
  'preview-target': { action: 'preview' },
  'result-target': { action: 'open-result' },
}

const PLATFORM_CLICKS: Partial<Record<PlatformKey, ClickRules>> = {
  wechat_mp: {
    'confirmation-target': { action: 'acknowledge-publishing-terms', step: 'wechat-declaration' },
  },
  xiaohongshu: {
    'ai-guide-close-target': { action: 'dismiss-image-guide', step: 'ai-guide' },
    'ai-open-target': { action: 'open-declaration', step: 'ai-open' },
    'ai-select-target': { action: 'select-ai', step: 'ai-select' },
    ...namedAfterCommand([
      'composer-open-target',
      'layout-start-target',
      'layout-cover-tab-target',
      'layout-template-tab-target',
      'layout-template-select-target',
      'layout-cover-none-target',
      'layout-author-off-target',
      'layout-duration-off-target',
      'layout-summary-off-target',
      'layout-next-target',
      'final-gallery-expand-target',
      'final-title-target',
      'final-caption-target',
      'creator-published-tab-target',
    ]),
  },
  douyin: namedAfterCommand([
    'douyin-upload-target',
    'douyin-video-upload-target',
    'douyin-title-target',
    'douyin-caption-target',
    'douyin-ai-open-target',
    'douyin-ai-select-target',
    'douyin-ai-confirm-target',
    'douyin-music-open-target',
    'douyin-music-search-target',
    'douyin-cover-open-target',
    'douyin-cover-upload-target',
    'douyin-cover-next-target',
    'douyin-cover-finish-target',
    'douyin-cover-confirm-target',
  ]),
}

export function publishingClickAllowed(command: string, platformKey: PlatformKey): boolean {
  return findRule(command, platformKey) !== undefined
}

/** The centre of the control that a command's answer names, if all of the control can be seen. */
export function publishingClick(
  command: string,
  answer: unknown,
  { platformKey, ...area }: ClickArea,
): ClickPoint | undefined {
  const rule = findRule(command, platformKey)
  if (!rule || !isRecord(answer) || answer.ready !== true || answer.hitTest !== true)
    return undefined
  const { action, step } = answer
  if (action !== rule.action || (rule.step !== undefined && step !== rule.step)) return undefined

  const point = centreOfWholeBox(answer.target, area)
  return point && { ...point, action: rule.action, ...(isText(step, 0, 80) && { step }) }
}

export function centreOfWholeBox(
  target: unknown,
  { width, height, zoom = 1 }: Omit<ClickArea, 'platformKey'>,
): { x: number; y: number } | undefined {
  const box = parseBox(target)
  if (!box || ![box.width, box.height, width, height, zoom].every(isPositive)) return undefined
  const x = Math.round((box.x + box.width / 2) * zoom)
  const y = Math.round((box.y + box.height / 2) * zoom)
  const fitsAcross = box.x >= 0 && (box.x + box.width) * zoom <= width && x < width
  const fitsDown = box.y >= 0 && (box.y + box.height) * zoom <= height && y < height
  return fitsAcross && fitsDown ? { x, y } : undefined
}

function findRule(command: string, platformKey: PlatformKey): ClickRule | undefined {
  const rules = { ...COMMON_CLICKS, ...PLATFORM_CLICKS[platformKey] }
  return Object.hasOwn(rules, command) ? rules[command] : undefined
}

function namedAfterCommand(commands: readonly string[]): ClickRules {
  const rules = commands.map((command) => {
    const name = command.replace(/-target$/u, '')
    return [command, { action: name, step: name }] as const
  })
  return Object.fromEntries(rules)
}

function isPositive(value: number): boolean {
  return Number.isFinite(value) && value > 0
}
