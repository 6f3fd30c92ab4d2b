import { logOperation } from '../families/accounts/operation-logs.ts'
import { BundleUpload } from '../families/desktop/error-log-bundle.ts'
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
    [8_700, 'agent', 'accounts', '编辑网页用户', 'shop'],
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
  [9_900, 'shop', { category: 'startup', description: '打开页面后一片空白', logContent: '' }],
  ...(
    [
      ['auth', '扫码登录后账号仍显示未绑定'],
      ['monitor', '监控任务一直停在排队中'],
      ['update', '新版本下载到一半中断'],
      ['network', '公司网络下经常提示连接失败'],
      ['other', '导出的表格打开后列宽不对'],
    ] as const
  ).flatMap(([category, description], index): typeof ERRORS => [
    [12_000 + index * 900, 'client', { category, description, source: 'desktop' }],
    [20_000 + index * 900, 'shop', { category, description, status: 'resolved' }],
  ]),
]

/** The weeks before: the branch store and its agent did the same few things every day. */
const ROUTINE = Array.from({ length: 52 }, (_, day): typeof OPERATIONS => [
  [12_000 + day * 1_440, 'shop', 'auth', '登录网页端'],
  [12_300 + day * 1_440, 'agent', 'auth', '登录桌面端'],
]).flat()

/** A desktop's own report, with a page bundle of which one script is missing. */
function reportWithBundle(): Partial<ErrorLog> {
  const upload = new BundleUpload({
    schema: 1,
    encoding: 'gzip-base64',
    sha256: 'e36f8f8843339be5131595c68fed29cd41c542236398f210c9edec0dc623d3c0',
    rawBytes: 100,
  })
  upload.stored = {
    data: 'H4sIAAAAAAAAAx3HQQqEMAwF0KvIXxcHt6HMRQYXpWbGSGOlSVfi3ZVZPd4JyytrAk0BuepR2Bn0TcU4YHUtIERNsr/j6w8CGlvtLbOBPnOAipnsvyfgRby2cTMaXJRrd8zXDZr+oclkAAAA',
    sha256: 'c60e4b3b2dde8d9ee7b98c37e0eb9d47ea2edd2cc04007701dae3fb3beeab34f',
    complete: false,
  }
  const event = { platform: 'zhihu', stage: 'editor', pageBundle: { sha256: upload.sha256 } }
  return {
    category: 'publishing',
    description: '客户端后台自动上报：知乎编辑器未能打开',
    source: 'desktop',
    logContent: JSON.stringify({ event }, undefined, 2),
    upload,
  }
}

export function seedLogs(store: Store): void {
  const operations = [...OPERATIONS, ...ROUTINE].toReversed()
  for (const [minutes, who, category, action, detail = ''] of operations) {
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

  const errors: typeof ERRORS = [...ERRORS, [300, 'client', reportWithBundle()]]
  for (const [minutes, who, log] of errors) {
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
