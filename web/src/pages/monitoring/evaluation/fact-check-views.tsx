import {
  factCheckFlags,
  type EvaluationFactCheck,
  type FactCheckFlag,
  type FactObservation,
} from '../../../contracts/monitoring/fact-check.ts'
import { Card } from '../../../ui/layout/Card.tsx'
import { Chip } from '../../../ui/status/Chip.tsx'
import { Note } from '../../../ui/status/Note.tsx'
import { factCheckLines, factCheckSnippets } from './fact-check-lines.ts'

const FACT_CHECK_FLAG_LABELS: Record<FactCheckFlag, string> = {
  'contact-mismatch': '联系方式不一致',
  'brand-variant': '品牌名疑似异写',
  'citations-unattributed': '引用未归属',
}

export function FactCheckSummary({ summary }: Pick<EvaluationFactCheck, 'summary'>) {
  const { checkedCount, contactMismatchCount, brandVariantCount, unattributedCount } = summary
  const hasProblems = contactMismatchCount + brandVariantCount + unattributedCount > 0
  return (
    <Card title="事实核查" padded>
      <Note tone={hasProblems ? 'warning' : 'success'}>
        已核查 {checkedCount} 条回传
        {hasProblems
          ? `：联系方式不一致 ${contactMismatchCount} 条 · 品牌名疑似异写 ${brandVariantCount} 条 · 引用未归属 ${unattributedCount} 条`
          : '，未发现联系方式、品牌名或引用归属方面的不一致。'}
      </Note>
      <p className="cap muted mt-2">
        {
          '将 AI 回答中的联系方式、品牌名与引用来源，与品牌设置中当前声明的值做机械比对；结果为疑似提示，不代表对回答内容真实性的认定。声明值修改后，本页结论会按新值重新比对。'
        }
      </p>
    </Card>
  )
}

export function FactCheckFlags({ observation }: { observation: FactObservation }) {
  return factCheckFlags(observation).map((flag) => (
    <Chip key={flag} tone="warning">
      {FACT_CHECK_FLAG_LABELS[flag]}
    </Chip>
  ))
}

export function FactCheckRow({ observation }: { observation: FactObservation }) {
  return (
    <div className="dense soft">
      <h4>事实核查</h4>
      <ul className="flex flex-wrap gap-x-6">
        {factCheckLines(observation).map(({ text, isProblem }) => (
          <li key={text} className={isProblem ? 'text-warning' : undefined}>
            {text}
          </li>
        ))}
      </ul>
      {factCheckSnippets(observation).map((snippet, index) => (
        <p key={index} className="mt-1 border-l-2 border-warning-line pl-2">
          原文片段：{snippet}
        </p>
      ))}
    </div>
  )
}
