/*
 * Holds the checklist as data: one ordered list of steps for the web user and one for the desktop
 * client. A step names the facts it depends on, words them as evidence and may bring its own test
 * for being done. The functions get complete counts, so they needn't handle a missing `secondary`
 * or `attention`. Since facts are passed by position, changing the order of `keys` means changing
 * the parameters too.
 */
import type { Counts, GuideKey } from './guide-facts.ts'

export interface GuideLink {
  to: string
  label: string
}

/** `evidence` and `isDone` get the facts in the order of `keys`. */
export interface GuideStepRule {
  id: string
  title: string
  detail: string
  /** None for a step that only the desktop can know about. */
  keys: readonly GuideKey[]
  evidence?: (...facts: Required<Counts>[]) => string
  /** Unless given, a step is done when every fact counts something. */
  isDone?: (...facts: Required<Counts>[]) => boolean
  links: readonly GuideLink[]
}

/**
 * The order here is the order in which the user is led through the steps. The two steps with empty
 * `keys` have neither evidence nor a test, as the web page can't observe them.
 */
export const USER_STEPS: readonly GuideStepRule[] = [
  {
    id: 'brand',
    title: '完善品牌资料',
    detail: '填写真正的品牌、公司与行业；诊断与内容都以这三项为基础。',
    keys: ['brand'],
    evidence: ({ count }) => `品牌基础字段已填 ${count}/3 项。`,
    // The usual rule would already be content with one filled field; here all three are needed.
    isDone: ({ count }) => count === 3,
    links: [{ to: '/brand-profile', label: '完善品牌资料' }],
  },
  {
    id: 'evaluation-create',
    title: '发起免费诊断',
    detail: '新建一次品牌评估单；新账号有 1 次免费诊断，执行在桌面端进行。',
    keys: ['evaluations'],
    evidence: ({ count }) => (count ? `已发起 ${count} 次品牌诊断。` : '尚未发起品牌诊断。'),
    links: [{ to: '/monitor/evaluation', label: '发起品牌诊断' }],
  },
  {
    id: 'desktop-login',
    title: '打开桌面端并登录账号',
    detail:
      '在桌面客户端使用与网页端相同的账号密码登录（首次登录自动开通客户端，无需另行申请）；网页端无法确认桌面端的登录状态。',
    keys: [],
    links: [],
  },
  {
    id: 'engine-login',
    title: '在桌面端登录诊断引擎',
    detail: '在桌面端监控页登录至少一个 AI 引擎；诊断问题将由已登录的引擎逐题回答。',
    keys: [],
    links: [],
  },
  {
    id: 'evaluation-execute',
    title: '在桌面端执行诊断',
    detail:
      '已登录的桌面端空闲且至少一个所需引擎可用时会自动领取并逐题执行（到期定时监控优先）；也可在监控页手动领取。结果会自动回传。',
    keys: ['evaluationRuns'],
    // `count` includes the failed runs, so failures are worded as a part of it: a count of 3 with
    // an attention of 1 reads as three runs, one of them failed.
    evidence({ count, attention }) {
      if (count === 0) {
        return '尚未在桌面端执行诊断；诊断单建好后，桌面端空闲且引擎可用时会自动开始，也可手动领取。'
      }
      const failures = attention ? `，其中 ${attention} 次失败，请核对` : ''
      return `已在桌面端执行 ${count} 次诊断${failures}。`
    },
    links: [{ to: '/monitor/evaluation', label: '查看诊断单状态' }],
  },
  {
    id: 'evaluation-report',
    title: '查看诊断报告',
    detail: '执行完成后在评估详情查看诊断报告；报告内容来自本次执行的真实回答。',
    keys: ['evaluationReports'],
    evidence: ({ count }) =>
      count ? `已有 ${count} 份已完成的诊断报告。` : '尚无已完成的诊断报告。',
    links: [{ to: '/monitor/evaluation', label: '查看诊断报告' }],
  },
  {
    id: 'enrich',
    title: '按报告补齐问题词与知识库',
    detail: '根据报告中提及不足的部分，补齐客户会询问的问题词与可核实的企业知识。',
    keys: ['questions', 'knowledge'],
    // Without its own `isDone`, this step needs both: ten questions and no knowledge entry leave
    // it open.
    evidence: (questions, knowledge) =>
      `已有 ${questions.count} 条问题词、${knowledge.count} 条知识资料。`,
    links: [
      { to: '/brand-keywords', label: '整理关键词与问题' },
      { to: '/brand-knowledge', label: '整理知识库' },
    ],
  },
  {
    id: 'ongoing',
    title: '进入持续运营',
    detail: '保留同题同引擎的真实回答做固定样本复测，或校对确认首篇文章供客户端发布。',
    keys: ['monitor', 'articles'],
    evidence: (monitor, articles) =>
      `已有 ${monitor.count} 个监控任务，已确认 ${articles.count} 篇文章。`,
    // Either way of carrying on is enough, so a monitor task without a confirmed article finishes
    // the step.
    isDone: (monitor, articles) => monitor.count > 0 || articles.count > 0,
    links: [
      { to: '/monitor', label: '查看监控与复测' },
      { to: '/generation/articles', label: '校对已有文章' },
    ],
  },
]

export const CLIENT_STEPS: readonly GuideStepRule[] = [
  {
    id: 'source',
    title: '关联文章库',
    detail: '品牌资料、知识、图片和文章在网页端准备；在文章列表确认后，客户端即可使用。',
    keys: ['source'],
    evidence: ({ count }) =>
      count ? '文章库关联有效；选择文章时仍会核验文章与素材。' : '尚未关联可用的文章库。',
    links: [
      { to: '/article-api-settings', label: '核对文章库' },
      { to: '/publishing', label: '查看可用文章' },
    ],
  },
  {
    id: 'accounts',
    title: '核对本机账号授权',
    detail: '云端登记不代表本机登录仍然有效；请按平台要求完成登录或身份验证。',
    keys: ['accounts'],
    // Only active registrations are in `count`, so an account list with none active doesn't finish
    // the step, however many others it holds.
    evidence: ({ count, secondary }) =>
      `有效登记 ${count} 个，其他登记 ${secondary} 个；本机状态请到「账号授权」核对。`,
    links: [{ to: '/platform-accounts', label: '查看账号授权' }],
  },
  {
    id: 'publishing',
    title: '安排新稿并核对结果',
    detail: '先查看原任务：待核对、失败或审核中的任务可能已经发出，不要新建任务重发同一篇文章。',
    keys: ['tasks'],
    evidence: ({ count, secondary, attention }) =>
      `已有发布回执 ${count} 个，排队或执行中 ${secondary} 个，需要核对 ${attention} 个。`,
    // A queued or running task is enough, though nothing is published yet. Tasks that are all
    // failed, uncertain or cancelled leave both numbers at 0.
    isDone: ({ count, secondary }) => count > 0 || secondary > 0,
    links: [
      { to: '/publishing/records', label: '查看原发布记录' },
      { to: '/publishing/plans', label: '分组与周期发布' },
      { to: '/publishing/scheduled', label: '查看排期' },
    ],
  },
  {
    id: 'monitor',
    title: '核对监控来源与执行',
    detail: '确认监控来源和引擎登录后，再执行已有的监控任务；固定样本复测和客户月报在网页端查看。',
    keys: ['monitorSource'],
    // With a count of 0, `attention` separates a source that has become unavailable from one that
    // was never linked.
    evidence({ count, attention }) {
      if (count) return '已关联监控来源；引擎登录与结果请到监控页核对。'
      return attention ? '原监控来源已不可用，请核对授权。' : '尚未关联监控来源。'
    },
    links: [{ to: '/monitor', label: '进入本机监控' }],
  },
]
