import type { Page } from 'playwright-core'
import type { DemoService } from '../../../service/app.ts'
import { answering, failing, loading, pressExactly, type Scenes } from '../scene.ts'

const path = '/platform-accounts'
const ACCOUNTS = 'GET /api/platform-accounts'

/** The verdicts and names that the demo brand doesn't have. */
function troubled({ store }: DemoService) {
  const change = (platform: string, changes: object) =>
    Object.assign(store.platformAccounts.get(`demo-row-${platform}`) ?? {}, changes)
  const qualificationState = 'blocked'
  change('netease', { qualificationState, qualificationCode: 'NE_ACCOUNT_SETUP_REQUIRED' })
  change('dayu', {
    qualificationState,
    qualificationCode: 'DY_ADMISSION_REQUIRED',
    qualificationAt: '2024-03-01T02:00:00Z',
  })
  change('toutiao', { accountName: '今日头条2' })
  change('baijiahao', { accountName: '示例净水华东地区售后服务与滤芯更换中心'.repeat(5) })
}

/** Has the demo host give this reply from now on. */
function hostAnswers(page: Page, method: string, reply: object) {
  return page.evaluate(
    `window.vyrDesktop.auth.${method} = async () => (${JSON.stringify(reply)}); 0`,
  )
}

function loginThat(status: string, message: string) {
  return async (page: Page) => {
    const replaces = { platformKey: 'baijiahao', replacingRowId: 'demo-row-baijiahao' }
    const data = { operationId: 'login', accountId: 'new', ...replaces, status, message }
    await hostAnswers(page, 'status', { ok: true, data })
    await pressExactly(page, '换绑')
    await page.getByText(message).waitFor()
  }
}

export const scenes: Scenes = {
  list: { path, whole: true, arrange: troubled, act: (page) => pressExactly(page, '净水知识库') },
  browser: { path, bridge: false, whole: true },
  loading: { path, arrange: loading(ACCOUNTS) },
  failed: { path, arrange: failing(ACCOUNTS) },
  empty: { path, bridge: false, arrange: answering(ACCOUNTS, []) },
  quiz: { path, act: (page) => pressExactly(page, '转正答题') },
  add: { path, act: (page) => pressExactly(page, '添加账号') },
  waiting: { path, act: loginThat('waiting', '请在打开的窗口中登录') },
  unsynced: { path, act: loginThat('sync_failed', '服务暂时不可用') },
  late: { path, act: loginThat('timeout', '登录等待超时') },
  damaged: {
    path,
    async act(page) {
      const message = '本机登录凭证损坏或无法解密，原文件已保留'
      await hostAnswers(page, 'list', { ok: false, code: 'VAULT_UNREADABLE', message })
      await pressExactly(page, '添加账号')
      await pressExactly(page, '返回平台账号')
    },
  },
}
