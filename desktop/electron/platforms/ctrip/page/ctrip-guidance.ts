import type { CtripFacts, FactsState } from '../ctrip-commands.ts'
import { findDateField, isValidDate, readPlace } from './ctrip-form.ts'

const GUIDANCE_ID = 'vyr-ctrip-fields-guidance'

const GUIDANCE_STYLE = [
  'position:fixed;top:16px;right:16px;z-index:2147483646;max-width:340px;pointer-events:none',
  'padding:14px 18px;border:1px solid #9ec5fe;border-radius:10px;white-space:pre-line',
  'background:#f0f6ff;color:#0b3a75;font:14px/1.6 system-ui,sans-serif',
  'box-shadow:0 8px 24px rgb(0 0 0 / 16%)',
].join(';')

/** Tells the person at the screen what the form still lacks, for as long as it does. */
export function showGuidance(expected: CtripFacts, facts: FactsState, matchCount: number): void {
  const shown = document.getElementById(GUIDANCE_ID)
  if (facts.factsVerified) return shown?.remove()
  const text = [
    '正在等待补全文章信息，尚未投稿。',
    !facts.dateVerified && dateAdvice(expected),
    !facts.poiVerified && placeAdvice(matchCount),
    '请保留此窗口，补全后自动继续核对；其他任务可继续执行。',
  ]
    .filter(Boolean)
    .join('\n')
  const guidance = shown ?? createGuidance()
  // A screen reader would read it out again at every poll.
  if (guidance.textContent !== text) guidance.textContent = text
}

function createGuidance(): HTMLElement {
  const guidance = document.createElement('aside')
  guidance.id = GUIDANCE_ID
  guidance.role = 'status'
  guidance.style.cssText = GUIDANCE_STYLE
  document.body.append(guidance)
  return guidance
}

function dateAdvice({ publicationDate }: CtripFacts): string {
  const field = findDateField()
  if (!field) return '拍摄时间控件暂未就绪，请保留当前页面。'
  if (!field.value) return '本篇未填写拍摄日期，请在“拍摄时间”选择实际日期。'
  if (!isValidDate(field.value)) return '拍摄日期无效或晚于今天，请检查。'
  return publicationDate
    ? '请将拍摄日期核对为本任务已填写的日期。'
    : '请亲自确认拍摄日期；平台默认日期不会自动采纳。'
}

function placeAdvice(matchCount: number): string {
  const { selected, results } = readPlace()
  if (selected) return '当前地点尚未核验，请从“添加地点”的候选列表重新选定实际地点。'
  return results.length > 0 && matchCount === 0
    ? '未找到与本篇地点唯一匹配的候选，请修改搜索词并选定实际地点。'
    : '请在“添加地点”搜索并选定实际地点，不能只填写搜索文字。'
}
