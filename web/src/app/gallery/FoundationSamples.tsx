import { Chip } from '../../ui/status/Chip.tsx'
import { Sample } from './Sample.tsx'

const SURFACES = [
  ['框架', 'frame'],
  ['页面', 'canvas'],
  ['卡片', 'card'],
  ['浮层', 'raised'],
  ['凹槽', 'inset'],
  ['按下', 'press'],
]
const CHART_COLOURS = ['chart-1', 'chart-2', 'chart-3', 'chart-4', 'chart-5']
const TYPES = [
  ['title', '页面标题', '20/28 600'],
  ['section', '区块标题', '16/24 600'],
  ['body', '正文与控件', '14/22'],
  ['dense', '表格与说明', '13/20'],
  ['caption', '时间与提示', '12/18'],
]

/** Surfaces, text, and what each tone means. */
export function FoundationSamples() {
  return (
    <>
      <Sample title="表面与文字 surfaces, text" className="wide:col-span-5">
        <div className="grid grid-cols-6 gap-2">
          {SURFACES.map(([name, token]) => (
            <div key={token} className="cap">
              <div
                className="mb-1 h-9 rounded-lg border border-line-strong"
                style={{ background: `var(--${token})` }}
              />
              {name}
              <small className="muted block font-mono">{token}</small>
            </div>
          ))}
        </div>
        <p className="flex flex-wrap gap-x-5">
          <span>正文 text</span>
          <span className="soft">说明 soft</span>
          <span className="muted">提示 muted</span>
          <a href="#top">链接 accent</a>
          <span>
            命中的<mark>品牌名</mark>
          </span>
        </p>
        <div className="grid grid-cols-5 gap-2">
          {CHART_COLOURS.map((token) => (
            <div key={token} className="cap muted font-mono">
              <div className="mb-1 h-3.5 rounded-lg" style={{ background: `var(--${token})` }} />
              {token}
            </div>
          ))}
        </div>
      </Sample>
      <Sample title="字号 type" className="wide:col-span-3">
        <div>
          {TYPES.map(([token, name, size]) => (
            <p key={token} className="flex items-baseline justify-between">
              <span style={{ font: `var(--type-${token})` }}>{name}</span>
              <small className="muted cap font-mono">{size}</small>
            </p>
          ))}
        </div>
      </Sample>
      <Sample title="状态 status: one meaning, one sign, one tone" className="wide:col-span-4">
        <dl className="cap soft grid grid-cols-[104px_1fr] items-center gap-y-1.5">
          <dt>
            <Chip tone="running">发布中</Chip>
          </dt>
          <dd>VYR 正在处理；也用于当前项与链接</dd>
          <dt>
            <Chip tone="success">已发布</Chip>
          </dt>
          <dd>已完成、已确认、可用</dd>
          <dt>
            <Chip tone="warning">需处理</Chip>
          </dt>
          <dd>等你处理，或即将到期</dd>
          <dt>
            <Chip tone="danger">未登录</Chip>
          </dt>
          <dd>失败、失效、不可恢复的操作</dd>
          <dt>
            <Chip tone="info">人工处理中</Chip>
          </dt>
          <dd>在别处进行，或只完成了一部分</dd>
          <dt>
            <Chip tone="neutral">已归档</Chip>
          </dt>
          <dd>
            不需要关注；列表里的常态用{' '}
            <Chip tone="success" look="bare">
              正常
            </Chip>
          </dd>
        </dl>
      </Sample>
    </>
  )
}
