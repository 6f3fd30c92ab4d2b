import { BarChart } from '../../ui/charts/BarChart.tsx'
import { RingChart } from '../../ui/charts/RingChart.tsx'
import { TrendChart } from '../../ui/charts/TrendChart.tsx'
import { Progress } from '../../ui/status/Progress.tsx'
import { StepDashes } from '../../ui/status/StepDashes.tsx'
import { Sample } from './Sample.tsx'

const VISIBILITY = [31, 34, 33, undefined, 38, 41, 40, 46, 44, 49, 52, undefined, 58, 61]

const DAYS = VISIBILITY.map((visibility, day) => ({
  date: `03-${String(day + 1).padStart(2, '0')}`,
  visibility,
  citations: visibility ? Math.round(visibility / 2) - 4 : 0,
  success: ((day * 5) % 9) + 1,
  failed: day % 3,
}))

const ENGINES = [
  { name: 'DeepSeek', value: 34 },
  { name: '豆包', value: 26 },
  { name: '通义千问', value: 18 },
  { name: '文心一言', value: 13 },
  { name: '腾讯元宝', value: 9 },
]

/** Numbers as pictures. */
export function ChartSamples() {
  return (
    <>
      <Sample title="趋势 TrendChart" className="wide:col-span-8">
        <TrendChart
          label="可见性趋势"
          rows={DAYS}
          share={{ key: 'visibility', name: '可见性' }}
          count={{ key: 'citations', name: '引用次数' }}
        />
      </Sample>
      <Sample title="占比 RingChart" className="wide:col-span-4">
        <RingChart label="AI引擎引用分布" slices={ENGINES} />
      </Sample>
      <Sample title="每日数量 BarChart" className="wide:col-span-8">
        <BarChart
          label="近 14 天发布走势"
          rows={DAYS}
          series={[
            { key: 'failed', name: '需要处理', tone: 'bad' },
            { key: 'success', name: '成功', tone: 'good' },
          ]}
        />
      </Sample>
      <Sample title="进度 Progress, StepDashes" className="wide:col-span-4">
        <Progress label="执行进度" value={46} />
        <Progress label="存储空间" value={3} max={8} text="已用 3 GB / 8 GB" />
        <p className="vyr-actions dense soft">
          进度 5/8 <StepDashes done={5} total={8} />
        </p>
      </Sample>
    </>
  )
}
