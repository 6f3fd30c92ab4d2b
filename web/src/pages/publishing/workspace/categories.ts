import { keyOf } from '../../../contracts/readers.ts'

export const CATEGORY_HEADINGS = {
  queue: {
    title: '文章发布',
    description: '按平台查看发布进度与最近发布时间，一键补发到其他账号。',
  },
  scheduled: { title: '已排期发布', description: '管理已排期内容，按计划发布时间查看状态' },
  calendar: { title: '发布日历', description: '按周查看内容发布排期' },
  records: { title: '文章发布记录', description: '按实际发布与处理时间倒序查看各平台记录' },
}

export type Category = keyof typeof CATEGORY_HEADINGS

export function categoryOf(segment: string | undefined): Category {
  return keyOf(CATEGORY_HEADINGS)(segment) ? segment : 'queue'
}
