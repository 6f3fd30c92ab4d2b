/** Short texts that several areas of the console share. */
export const uiLabels = {
  loading: '加载中...',
  empty: '暂无数据',
  fail: '操作失败',
  preview: '预览',
  website: 'AI 官网',
  saved: '已保存',
  exitImpersonate: '退出身份切换',
} as const
