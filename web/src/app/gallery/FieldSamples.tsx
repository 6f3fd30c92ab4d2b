import { useState } from 'react'
import { CheckBox } from '../../ui/controls/CheckBox.tsx'
import { Field, Input, Select, TextArea } from '../../ui/controls/Field.tsx'
import { Icon } from '../../ui/Icon.tsx'
import { Choice, Radio } from '../../ui/controls/Radio.tsx'
import { SearchableSelect, type SelectOption } from '../../ui/controls/SearchableSelect.tsx'
import { SearchBox } from '../../ui/controls/SearchBox.tsx'
import { Switch } from '../../ui/controls/Switch.tsx'
import { Sample } from './Sample.tsx'

const KEYWORDS = [
  '全部关键词',
  '家用净水器',
  '净水器滤芯',
  '商用直饮机',
  '厨下净水器',
  '全屋净水',
  '适合三口之家长期使用而且滤芯容易更换的厨下式家用净水器',
].map((label) => ({ value: label, label }))

/** Everything that takes input. */
export function FieldSamples() {
  const [search, setSearch] = useState('净水')
  const [open, setOpen] = useState(true)
  const [keyword, setKeyword] = useState<SelectOption>({ value: '全部关键词', label: '全部关键词' })

  return (
    <>
      <Sample title="输入 fields" className="wide:col-span-8">
        <div className="grid gap-3.5 sm:grid-cols-3">
          <Field label="任务名称 *" hint="同一任务名称的文章将归为一组。">
            <Input placeholder="输入本次生成任务名称" />
          </Field>
          <Field label="品牌名称">
            <Input defaultValue="示例净水" />
          </Field>
          <Field label="划拨金额" error="最多保留两位小数">
            <Input defaultValue="12.345" inputMode="decimal" />
          </Field>
          <Field label="发布平台">
            <Select>
              <option>全部平台</option>
              <option>知乎</option>
            </Select>
          </Field>
          <Field label="新日期">
            <Input type="date" defaultValue="2026-03-13" />
          </Field>
          <Field label="登录名">
            <Input defaultValue="华东代理" disabled />
          </Field>
          <Field label="补充说明" className="sm:col-span-3">
            <TextArea placeholder="这篇文章要强调什么" />
          </Field>
        </div>
        <div className="flex flex-wrap items-center gap-x-5 gap-y-2">
          <SearchBox value={search} onChange={setSearch} placeholder="搜索文章标题" />
          <CheckBox defaultChecked>已选</CheckBox>
          <CheckBox mixed>部分</CheckBox>
          <CheckBox>未选</CheckBox>
          <CheckBox disabled defaultChecked>
            不可改
          </CheckBox>
          <Radio name="gallery-radio" defaultChecked>
            单选
          </Radio>
          <Switch checked={open} onChange={setOpen}>
            {open ? '已开通' : '未开通'}
          </Switch>
          <Switch checked={false} onChange={() => {}} disabled>
            未开通
          </Switch>
        </div>
      </Sample>
      <Sample title="菜单、提示、选项 list box, tooltip, choice" className="wide:col-span-4">
        <div className="vyr-actions">
          <SearchableSelect
            id="gallery-keyword"
            {...keyword}
            options={KEYWORDS}
            placeholder="选择关键词"
            searchPlaceholder="搜索或输入关键词"
            allowCustom
            onChange={setKeyword}
          />
        </div>
        <button type="button" className="vyr-update is-ready">
          <Icon name="download" size={18} />
          <span>
            有新版本可安装<small>新版 03-14 09:00</small>
          </span>
        </button>
        <Choice
          name="gallery-choice"
          defaultChecked
          explanation="自动填写并提交；遇到异常可手动接管。"
        >
          自动发布
        </Choice>
        <Choice name="gallery-choice" explanation="自动填好图文，由你在平台点击发布。">
          填写后由我发布
        </Choice>
      </Sample>
    </>
  )
}
