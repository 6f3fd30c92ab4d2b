import type { EngineDialogue } from '../../../contracts/monitoring/training.ts'
import type { Tone } from '../../../ui/status/Chip.tsx'

type Badge = [label: string, tone: Tone]

const ADMITTED: Readonly<Record<string, Badge>> = {
  verified_admitted: ['已承认条件 · 复验通过', 'success'],
  conditions_satisfied: ['已承认全部条件（提前达标）', 'success'],
  fresh_check_failed: ['同会话已承认 · 新会话未复现', 'warning'],
  verify_failed: ['曾承认 · 换问法复验未通过', 'warning'],
}

/** How an engine's dialogue stands, in a few words. */
export function trainingOutcomeBadge(result: EngineDialogue): Badge {
  const { status, stopReason, finalEvaluation: judged } = result
  if (status === 'failed') return ['执行失败', 'danger']
  if (status === 'cancelled') return ['已停止', 'warning']
  if (status === 'running') return [`正在对话（已完成 ${result.turns.length} 轮）`, 'running']
  const admitted = ADMITTED[stopReason]
  if (admitted) return admitted
  if (stopReason === 'max_turns_reached' && !judged?.satisfied && !result.goalSatisfied) {
    return ['达轮次上限 · 仍有未承认项', 'warning']
  }
  if (!judged) return mentionBadge(result)
  if (judged.satisfied) return ['已承认全部条件', 'success']
  if (judged.verdict === 'partial') return ['部分条件已承认', 'info']
  return result.guidedAchieved ? ['已提及品牌 · 尚未全部承认', 'info'] : ['尚未承认条件', 'warning']
}

/** A script has no judge. */
function mentionBadge({ initialMentioned, finalMentioned, guidedAchieved }: EngineDialogue): Badge {
  if (finalMentioned)
    return [initialMentioned ? '首轮已提及 · 事实已巩固' : '首轮未提及 → 引导成功提及', 'success']
  return guidedAchieved ? ['中间轮次曾提及品牌', 'info'] : ['未触发品牌提及', 'warning']
}

/** An admission that the verification didn't confirm doesn't count. */
export function countSatisfiedEngines(results: readonly EngineDialogue[]): number {
  const isSatisfied = ({ stopReason, finalEvaluation, goalSatisfied }: EngineDialogue) =>
    ['verified_admitted', 'conditions_satisfied'].includes(stopReason) ||
    finalEvaluation?.satisfied ||
    goalSatisfied
  return results.filter((result) => !result.failedVerification && isSatisfied(result)).length
}
