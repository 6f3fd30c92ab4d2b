import { useState } from 'react'
import { Button, IconButton } from '../../ui/controls/Button.tsx'
import { Filter } from '../../ui/controls/Filter.tsx'
import { Segment } from '../../ui/controls/Segment.tsx'
import { Tab, Tabs } from '../../ui/controls/Tabs.tsx'
import { Sample } from './Sample.tsx'

const VIEWS = [
  { name: '需要你操作', count: 2 },
  { name: '发布中', count: 1 },
  { name: '已发布', count: 38 },
  { name: '已归档', count: 12 },
]
const PERIODS = [
  { value: 'week', label: '近 7 天' },
  { value: 'month', label: '近 30 天' },
] as const

/** What is pressed: buttons, and what changes the view. */
export function SwitchSamples() {
  const [saving, setSaving] = useState(false)
  const [view, setView] = useState('需要你操作')
  const [period, setPeriod] = useState<'week' | 'month'>('week')
  const [published, setPublished] = useState(false)

  const save = () => {
    setSaving(true)
    setTimeout(() => setSaving(false), 1500)
  }

  return (
    <>
      <Sample title="按钮 buttons" className="wide:col-span-7">
        <div className="vyr-actions">
          <Button kind="primary" icon="plus">
            创建账号
          </Button>
          <Button kind="primary" soft>
            选择平台发布
          </Button>
          <Button>修改排期</Button>
          <Button kind="quiet" icon="refresh-cw">
            刷新
          </Button>
          <Button kind="danger" icon="trash-2">
            确认删除
          </Button>
          <Button kind="danger" soft>
            停用
          </Button>
          <IconButton icon="pencil" label="编辑 示例净水" />
          <IconButton icon="trash-2" label="删除 示例净水" />
        </div>
        <div className="vyr-actions">
          <Button kind="primary" busy={saving} onClick={save}>
            {saving ? '正在保存…' : '保存草稿'}
          </Button>
          <Button kind="primary" busy>
            正在保存…
          </Button>
          <Button disabled>不可用</Button>
          <Button small>行内 28</Button>
          <Button>标准 34</Button>
          <Button large>登录 42</Button>
        </div>
      </Sample>
      <Sample title="切换 tabs, segment, filters" className="wide:col-span-5">
        <Tabs label="任务">
          {VIEWS.map(({ name, count }) => (
            <Tab key={name} selected={name === view} count={count} onClick={() => setView(name)}>
              {name}
            </Tab>
          ))}
        </Tabs>
        <div className="vyr-actions">
          <Segment label="时间范围" options={PERIODS} value={period} onChange={setPeriod} />
          <Filter pressed={!published} onClick={() => setPublished(false)}>
            全部文章 26
          </Filter>
          <Filter pressed={published} onClick={() => setPublished(true)}>
            已发表 12
          </Filter>
          <Filter pressed={false} warning>
            需要处理 2
          </Filter>
        </div>
      </Sample>
    </>
  )
}
