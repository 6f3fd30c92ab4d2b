import { CONTROL_GLOSSARY } from './control-glossary.ts'

/** What controls of these kinds do; the name goes between the brackets. */
const TEMPLATES: [kinds: string[], sentence: string][] = [
  [['左侧菜单', '子菜单'], '点击后打开「」页面。'],
  [['快捷入口'], '从仪表盘直接进入「」，无需切换菜单。'],
  [['数据卡片', '状态卡片'], '显示「」的当前统计，用来判断业务状况。'],
  [['标签'], '切换到「」配置区域。'],
  [['字段'], '查看或核对「」信息。'],
  [['入口'], '进入「」页面继续操作。'],
  [['状态'], '显示「」状态，用来判断是否需要处理。'],
  [['模块', '图表', '列表'], '集中展示「」的内容。'],
  [['输入框'], '在这里填写「」，保存后生效。'],
  [['按钮'], '点击后执行「」。'],
  [['页面'], '在「」页面填写并提交。'],
  [['勾选'], '通过「」勾选本批要处理的项目。'],
  [['选择', '下拉'], '从下拉框或列表中选择「」。'],
  [['分类按钮'], '只显示「」分类下的内容。'],
  [['模式'], '先切换到「」模式，再填写相应设置。'],
  [['进度'], '实时跟进「」，完成后核对结果。'],
  [['左下角账号区域'], '在侧栏底部的账号区域查看「」和剩余时间。'],
  [['账号菜单'], '从侧栏的账号入口打开「」。'],
  [['平台卡片'], '开始或管理「」的账号授权。'],
  [['弹窗按钮'], '在确认弹窗中用「」回应或中止当前操作。'],
  [['日期格'], '点击日历中的日期，进行「」。'],
  [['搜索', '搜索框'], '通过「」在列表中查找。'],
  [['筛选'], '按「」筛选显示的明细。'],
  [['复制'], '把「」复制到剪贴板，便于反馈。'],
  [['新发布说明'], '查看结构化日志记录的回执字段「」。'],
  [['完整失败原因'], '前往「」进一步排查。'],
  [['启动', '登录'], '使用客户端功能前，先完成「」。'],
]
const OTHER_KINDS = '核对并使用「」，完成这一步。'

/** A label without a colon is its own kind and name. */
export function splitControl(label: string): { kind: string; name: string } {
  const colon = label.indexOf('：')
  if (colon < 0) return { kind: label, name: label }
  return { kind: label.slice(0, colon), name: label.slice(colon + 1) }
}

export function describeGuideControl(label: string): string {
  const { kind, name } = splitControl(label)
  const template = TEMPLATES.find(([kinds]) => kinds.includes(kind))?.[1] ?? OTHER_KINDS
  return CONTROL_GLOSSARY[label] ?? template.replace('「」', `「${name}」`)
}
