import type { MonthlyReport } from '../../../contracts/monitoring/monthly-report.ts'
import type { KeptAnswer, Publication } from '../../../contracts/monitoring/optimization-plans.ts'
import { engineLabel } from '../../../domain/monitor-engines.ts'
import { beijingTime } from '../../../domain/time/beijing-time.ts'
import { downloadFile } from '../../../ui/files/download-file.ts'
import { publicationStatusLabel } from '../optimization/activity-labels.ts'
import styleSheet from './monthly-report-export.css?raw'
import { html, Markup } from './safe-html.ts'

const POLICY = new Markup(
  "default-src 'none'; style-src 'unsafe-inline'; img-src 'none'; base-uri 'none'; form-action 'none'",
)

export function downloadMonthlyReport(report: MonthlyReport): void {
  const file = new Blob([buildMonthlyReportHtml(report)], { type: 'text/html;charset=utf-8' })
  downloadFile(`VYR-客户月报-${report.month}.html`, file)
}

/** One document to keep or to print. It runs nothing and loads nothing. */
export function buildMonthlyReportHtml(report: MonthlyReport): string {
  const { customer, month, startAt, endAt, asOf, comparisons, deliveries, notes } = report
  const period = `北京时间 ${beijingTime(startAt)} 至 ${beijingTime(endAt)}（不含结束时点）`
  return html`<!doctype html>
    <html lang="zh-CN">
      <head>
        <meta charset="utf-8" />
        <meta name="viewport" content="width=device-width,initial-scale=1" />
        <meta http-equiv="Content-Security-Policy" content="${POLICY}" />
        <title>${month} VYR 客户月报</title>
        ${new Markup(`<style>${styleSheet}</style>`)}
      </head>
      <body>
        <h1>${customer.name} · ${month} VYR 月报</h1>
        <p class="aside">${period}<br />数据截至 ${beijingTime(asOf)}</p>
        <h2>执行与交付</h2>
        <p class="figures">${totalsText(report)}</p>
        <h2>固定样本对比</h2>
        <p class="figures">${metricsText(report)}</p>
        ${comparisons.length > 0 ? comparisons.map(comparisonSection) : html`<p>本月暂无已锁定复测。</p>`}
        <h2>优化计划关联交付</h2>
        <table>
          <thead>
            <tr>
              <th>品牌与问题</th>
              <th>本月生成文章</th>
              <th>当前发布回执</th>
            </tr>
          </thead>
          <tbody>
            ${deliveries.length > 0 ? deliveries.map(deliveryRow) : NO_DELIVERY}
          </tbody>
        </table>
        <h2>统计口径</h2>
        <ul>
          ${notes.map((note) => html`<li>${note}</li>`)}
        </ul>
      </body>
    </html>`.source
}

const NO_DELIVERY = html`<tr>
  <td colspan="3">本月暂无关联交付。</td>
</tr>`

function totalsText({ totals }: MonthlyReport): Markup[] {
  return [
    figure('提交问题', totals.submittedQuestions, ' 次；'),
    figure('有效回执', totals.validAnswers, ' 条；'),
    figure('失败回执', totals.failedAnswers, ' 条；'),
    figure('监控实际结算', totals.monitorCost, ' 算力。'),
    figure('新增计划', totals.plansCreated, ' 条；'),
    figure('关联指令', totals.linkedPlans, ' 条；'),
    figure('关联生成文章', totals.generatedArticles, ' 篇；'),
    figure('这些文章的发布回执', totals.publicationReceipts, ' 条。'),
  ]
}

function metricsText({ metrics, pendingRounds }: MonthlyReport): Markup[] {
  const { comparable, expected, excluded, beforeRate, afterRate, deltaPoints } = metrics
  return [
    figure('有效配对', `${comparable}/${expected}`, `，排除 ${excluded}；`),
    figure('提及率', `${beforeRate ?? '—'}% → ${afterRate ?? '—'}%`, '；'),
    figure('变化', deltaPoints ?? '—', ' 个百分点。'),
    figure('未锁定轮次', pendingRounds, '。'),
  ]
}

/** Reads on as part of a sentence, and is set as a tile. */
function figure(label: string, value: number | string, ending: string): Markup {
  const unit = ending.slice(0, -1)
  const stop = html`<i>${ending.slice(-1)}</i>`
  return html`<span><small>${label} </small><b>${value}</b>${unit}${stop}</span>`
}

function comparisonSection({ brandName, batchName, round }: MonthlyReport['comparisons'][number]) {
  const { id, finalizedAt, metrics, pairs } = round
  const line = `轮次 ${id} · 锁定于 ${beijingTime(finalizedAt)} · 有效配对 ${metrics.comparable}/${metrics.expected}`
  const rows = pairs.map(
    ({ question, engine, before, after, reason }) =>
      html`<tr>
        <td>${question}<br /><small>${engineLabel(engine)}</small></td>
        <td>${answerCell(before)}</td>
        <td>${answerCell(after)}</td>
        <td>${reason}</td>
      </tr>`,
  )
  return html`<section>
    <h2>${brandName} · ${batchName}</h2>
    <p class="aside">${line}</p>
    <table class="pairs">
      <thead>
        <tr>
          <th>问题 / 引擎</th>
          <th>基线</th>
          <th>复测</th>
          <th>计入状态</th>
        </tr>
      </thead>
      <tbody>
        ${rows}
      </tbody>
    </table>
  </section>`
}

function answerCell(kept?: KeptAnswer): Markup {
  if (!kept) return html`无可见回执`
  const { observedAt, error, mentioned, answer, citations } = kept
  const state = mentioned ? '已提及' : '未识别到提及'
  return html`<small>${beijingTime(observedAt)}</small><br /><b>${error ? '失败' : state}</b>
    <pre>${error || answer}</pre>
    ${citations.map(({ title, url }) => html`<p class="aside">来源：${title} ${url}</p>`)}`
}

function deliveryRow(delivery: MonthlyReport['deliveries'][number]): Markup {
  const { brandName, question, title, createdAt, publications } = delivery
  return html`<tr>
    <td>${brandName}<br />${question}</td>
    <td>${title}<br /><small>${beijingTime(createdAt)}</small></td>
    <td>${publications.length > 0 ? publications.map(receipt) : '尚无发布回执'}</td>
  </tr>`
}

function receipt(publication: Publication, index: number): Markup {
  const { platform, verification, url } = publication
  const state = `${platform}：${publicationStatusLabel(publication)}（${verification || '未核实'}）`
  return html`${index > 0 ? html`<hr />` : ''}${state}<br /><small>${url}</small>`
}
