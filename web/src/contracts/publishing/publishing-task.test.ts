import { expect, test } from 'vitest'
import {
  isTaskArchived,
  isTaskDeleted,
  isTaskReleased,
  parsePublishTasks,
} from './publishing-task.ts'

const TIME = '2026-03-01T02:00:00.000Z'

const queued = {
  id: 't1',
  userId: 'u1',
  articleUserId: 'u2',
  articleId: 'a1',
  platformAccountId: 'p1',
  platformKey: 'zhihu',
  accountId: 'zh-1',
  accountName: '品牌官方',
  title: '秋天护嗓的三件事',
  status: 'queued',
  progress: 0,
  attempt: 0,
  declareAI: true,
  cancelRequested: false,
  mode: 'scheduled',
  scheduledAt: TIME,
  createdAt: TIME,
  updatedAt: TIME,
  finishedAt: '',
  error: '',
  publishedUrl: '',
  verification: '',
}

const published = {
  ...queued,
  status: 'published',
  progress: 100,
  attempt: 1,
  finishedAt: TIME,
  publishedUrl: 'https://zhuanlan.zhihu.com/p/1',
  verification: 'client-reported',
}

const recheck = {
  id: 'r1',
  taskId: 't1',
  platformKey: 'zhihu',
  node: 7,
  plannedAt: TIME,
  executedAt: TIME,
  channel: 'server-fetch',
  status: 'completed',
  state: 'gone',
  detail: 'http-404',
  evidence: { title: '404' },
  leaseId: 'kept as it came',
}

const confirmation = { result: 'published', confirmedAt: TIME, confirmedBy: 'clara' }
const release = { version: 1, releasedAt: TIME, deletedAt: '' }
const released = {
  ...queued,
  status: 'cancelled',
  manualResult: { ...confirmation, result: 'not-published', disposition: release },
}

test.each([
  ['a new task', queued],
  ['a failed one without an end', { ...queued, status: 'failed', error: '失败' }],
  ['one with all that Sohu takes', { ...queued, platformKey: 'sohu', sohuDeclaration: 'ai' }],
  [
    'a video for Douyin',
    {
      ...queued,
      platformKey: 'douyin',
      douyinMusic: { mode: 'search', keyword: '轻快' },
      douyinMediaKind: 'video',
    },
  ],
  [
    'a note with a title of its own',
    { ...queued, platformKey: 'xiaohongshu', sourceTitle: '原题', publicationProtocol: 1 },
  ],
  [
    'a published one that was looked up again',
    { ...published, rechecks: [recheck], recheckSummary: { 7: recheck } },
  ],
  [
    'one that a person confirmed without an address',
    { ...published, verification: 'user-confirmed', publishedUrl: '', manualResult: confirmation },
  ],
  ['a released one', { ...released, archivedAt: '2026-03-02', imagePolicy: 'text-only' }],
])('%s comes through whole', (_what, task) => {
  expect(parsePublishTasks([task])).toStrictEqual([task])
})

test('what says nothing or is unknown is left out', () => {
  const empty = {
    loginDeviceId: '',
    douyinMusic: { mode: 'none' },
    archivedAt: null,
    manualResult: null,
    lease: 'x',
  }
  const task = { ...queued, platformKey: 'douyin' }
  expect(parsePublishTasks([{ ...task, ...empty }])).toStrictEqual([task])
})

test.each([
  ['发布任务响应无效', null],
  ['发布任务字段无效', { ...queued, title: undefined }],
  ['发布任务状态无效', { ...queued, platformKey: 'weibo' }],
  ['发布任务状态无效', { ...queued, id: '' }],
  ['发布任务结果不一致', { ...published, publishedUrl: '' }],
  ['发布任务结果不一致', { ...published, status: 'failed' }],
  ['未完成任务不能包含发布成功结果', { ...queued, status: 'failed', progress: 100 }],
  ['未完成任务不能包含发布成功结果', { ...queued, verification: 'client-reported' }],
  ['发布任务日期无效', { ...published, finishedAt: '' }],
  ['发布任务日期无效', { ...queued, createdAt: '2026-03-01T02:00:00Z' }],
  ['发布结果地址无效', { ...published, publishedUrl: 'http://zhuanlan.zhihu.com/p/1' }],
  ['发布结果地址无效', { ...published, publishedUrl: 'https://me:pass@zhihu.com/p/1' }],
  ['发布结果地址无效', { ...published, publishedUrl: '/p/1' }],
  ['任务归档时间无效', { ...queued, archivedAt: '' }],
  ['发布任务设备无效', { ...queued, loginDeviceId: 'a'.repeat(35) }],
  ['搜狐任务创作声明无效', { ...queued, sohuDeclaration: 'ai' }],
  [
    '搜狐任务创作声明无效',
    { ...queued, platformKey: 'sohu', declareAI: true, sohuDeclaration: 'fiction' },
  ],
  ['发布配图策略无效', { ...queued, imagePolicy: 'all' }],
  ['抖音配乐配置无效', { ...queued, douyinMusic: { mode: 'none' } }],
  ['抖音作品类型无效', { ...queued, douyinMediaKind: 'video' }],
  ['人工确认记录无效', { ...queued, manualResult: { ...confirmation, confirmedBy: '' } }],
  ['已释放任务状态无效', { ...released, status: 'failed' }],
  [
    '任务处理记录无效',
    { ...released, manualResult: { ...released.manualResult, disposition: { version: 2 } } },
  ],
  ['缺少人工确认记录', { ...published, verification: 'user-confirmed' }],
  [
    '缺少人工确认记录',
    {
      ...published,
      verification: 'user-confirmed',
      manualResult: { ...confirmation, result: 'reviewing' },
    },
  ],
  ['发布标题来源无效', { ...queued, sourceTitle: '原题', publicationProtocol: 1 }],
  ['发布标题来源无效', { ...queued, platformKey: 'xiaohongshu', sourceTitle: '原题' }],
  ['发布复查记录无效', { ...queued, rechecks: [], recheckSummary: {} }],
  ['发布复查记录无效', { ...published, rechecks: [recheck], recheckSummary: { 15: recheck } }],
  [
    '发布复查记录无效',
    { ...published, rechecks: [{ ...recheck, executedAt: null }], recheckSummary: {} },
  ],
])('%s: one wrong task refuses the whole list', (message, task) => {
  expect(() => parsePublishTasks([{ ...queued, id: 't0' }, task])).toThrow(message)
})

test('no task is listed twice', () => {
  expect(() => parsePublishTasks([queued, published])).toThrow('发布任务状态无效')
})

test('a released task frees its article; deleted and archived are told apart', () => {
  const deletion = { ...release, deletedAt: TIME }
  const deleted = {
    ...released,
    id: 't2',
    manualResult: { ...released.manualResult, disposition: deletion },
  }
  const tasks = [released, deleted, { ...published, id: 't3', archivedAt: TIME }]
  const states = parsePublishTasks(tasks).map((task) => [
    isTaskReleased(task),
    isTaskDeleted(task),
    isTaskArchived(task),
  ])
  expect(states).toEqual([
    [true, false, false],
    [true, true, false],
    [false, false, true],
  ])
})
