import { logOperation } from '../families/accounts/operation-logs.ts'
import type { ErrorLog } from '../families/desktop/error-logs.ts'
import type { Store } from '../store.ts'
import { DEMO_IDS } from './accounts.ts'
import { minutesAgo } from './time.ts'

type Who = keyof typeof DEMO_IDS

/** Newest first. */
const OPERATIONS: [minutes: number, who: Who, category: string, action: string, detail?: string][] =
  [
    [12, 'client', 'publishing', '发布任务 complete', '《净水器滤芯多久换一次》已在知乎文章发表'],
    [14, 'client', 'publishing', '发布任务 submit', '《净水器滤芯多久换一次》'],
    [26, 'client', 'auth', '登录桌面端', '设备 SHILI-MARKETING-01'],
    [41, 'user', 'balances', 'capture', '内容生成 1 篇，10 算力'],
    [42, 'user', 'article', '生成文章', '《净水器滤芯多久换一次》'],
    [
      58,
      'user',
      'article',
      '批量生成文章',
      '任务「三口之家选购净水器」共 12 篇，完成 11 篇，1 篇未通过事实核对。\n未通过：《适合三口之家长期使用、滤芯容易更换而且废水比低的厨下净水器怎么选》，原因是文中的滤芯寿命与品牌知识库不一致，算力已退回。',
    ],
    [95, 'user', 'brand-evaluation', '发起品牌诊断评估', '品牌：示例净水'],
    [180, 'client', 'monitor', '执行监控任务', 'DeepSeek、豆包，6 个提问词'],
    [320, 'user', 'keyword', '新增关键词', '家用净水器'],
    [480, 'shop', 'auth', '登录网页端'],
    [1_500, 'partner', 'balances', 'transfer', '向 user 划转 500 算力'],
    [1_510, 'agent', 'balances', 'transfer', '向 partner 划转 2000 算力'],
    [2_980, 'user', 'album', '上传图片', '安装案例 3 张'],
    [4_400, 'client', 'platform', '绑定平台账号', '小红书：净水小课堂'],
    [8_700, 'agent', 'accounts', '创建网页用户', 'shop'],
    [11_600, 'platform', 'settings', '保存客户端升级说明'],
  ]

const ERRORS: [minutes: number, who: Who, log: Partial<ErrorLog>][] = [
  [
    70,
    'client',
    {
      category: 'publishing',
      description: '客户端后台自动上报：sohu login: SH_REALNAME_REQUIRED',
      source: 'desktop',
    },
  ],
  [
    2_050,
    'client',
    {
      category: 'network',
      description: '发布到一半提示网络异常，任务一直停在进行中',
      status: 'processing',
      source: 'desktop',
    },
  ],
  [
    9_400,
    'user',
    {
      category: 'other',
      description: '上传图片后分类数量没有变化',
      status: 'resolved',
      resolutionNote: '刷新页面后数量正常，已在新版修复。',
    },
  ],
]

export function seedLogs(store: Store): void {
  for (const [minutes, who, category, action, detail = ''] of OPERATIONS.toReversed()) {
    const account = store.accounts.get(DEMO_IDS[who])
    if (account) {
      logOperation(store, account, {
        category,
        action,
        detail,
        createdAt: minutesAgo(store, minutes),
      })
    }
  }

  for (const [minutes, who, log] of ERRORS) {
    const id = crypto.randomUUID()
    store.errorLogs.set(id, {
      id,
      accountId: DEMO_IDS[who],
      loginDeviceId: '',
      status: 'pending',
      category: 'other',
      description: '',
      errorSummary: log.description ?? '',
      logContent: `${minutesAgo(store, minutes)} ${log.description ?? ''}`,
      clientInfo: { platform: 'win32', arch: 'x64', appVersion: '0.1.0', clientIp: '192.0.2.14' },
      source: 'web',
      resolutionNote: '',
      version: 1,
      createdAt: minutesAgo(store, minutes),
      ...log,
    })
  }
}
