import type { PlatformKey } from '#bridge/platforms.ts'

/** How far a publication had come when it failed. */
export const PUBLISH_STAGE_LABELS: Readonly<Record<string, string>> = {
  opening: '打开页面',
  login: '平台登录',
  writing: '填写正文',
  images: '上传配图',
  cover: '设置封面',
  saving: '核对草稿',
  'platform-fields': '补全字段',
  'account-action': '账号资料与审核',
  'ai-declaration': 'AI 声明',
  'platform-review': '平台提交',
  'platform-declaration': '发布声明',
  'admin-scan': '管理员确认',
  verification: '安全验证',
  'pending-review': '平台审核',
  'content-changed': '内容核对',
  'result-link': '公开结果',
  verifying: '结果核验',
}

/** What the advice calls a platform. */
export const PLATFORM_NAMES: Readonly<Record<PlatformKey, string>> = {
  baijiahao: '百家号',
  toutiao: '今日头条',
  dayu: '大鱼号',
  wechat_mp: '微信公众号',
  sohu: '搜狐号',
  zhihu: '知乎',
  bilibili: 'B站',
  netease: '网易号',
  xiaohongshu: '小红书',
  ctrip: '携程',
  csdn: 'CSDN',
  douyin: '抖音图文',
}

export interface FailureAdvice {
  /** The only platform that has these codes; without one, all have them. */
  platform?: PlatformKey
  /** `*` stands for the platform's prefix. */
  codes: readonly string[]
  /** `{name}` stands for the platform's name. */
  message: string
  /** Said instead when the article may have reached the platform: never to publish it again. */
  uncertain?: string
  /** Said instead when it certainly has not. */
  'not-submitted'?: string
  /** Holds whatever stage the failure text names. All other advice is for known stages only. */
  anyStage?: true
  /** The stage would tell support nothing. */
  codeOnly?: true
}

const CHECK_BEFORE_RETRY =
  '{name}提交结果尚未确认。请先在平台核对这篇文章是否已发布，再处理账号或重试，避免重复发文。其他已就绪任务可以继续执行。'

const CHECK_NOTE =
  '小红书提交结果尚未确认。请先在小红书核对这篇笔记是否已发布，再处理任务，避免重复发文。'

export const FAILURE_ADVICE: readonly FailureAdvice[] = [
  {
    codes: ['*_RESULT_LINK_PENDING'],
    message:
      '{name}发表记录已显示本篇已发表，公开文章结果待核验。请在平台打开本篇文章并确认结果，不要重复发表；其他任务会继续。',
    anyStage: true,
    codeOnly: true,
  },
  {
    codes: ['*_REVIEW_PENDING'],
    message:
      '{name}已接收本次投稿，正在审核中。请等待平台审核，不要重复发布；审核通过后再核对公开文章并确认结果。其他任务会继续。',
    anyStage: true,
    codeOnly: true,
  },
  {
    codes: ['*_VERIFICATION_REQUIRED'],
    message:
      '请在{name}窗口手动完成安全验证。自动操作已暂停，请先核对本篇是否已提交；已提交的稿件不要重复发布。',
    anyStage: true,
    codeOnly: true,
  },
  {
    codes: ['*_LOGIN_REQUIRED', 'CREDENTIAL_MISSING', 'CREDENTIAL_CHANGED'],
    message:
      '{name}需要重新确认登录状态。请到客户端“账号授权”，找到{name}账号并点击“刷新”或“重新绑定”，完成登录后再重试这条任务。其他已就绪任务可以继续执行。',
    uncertain: CHECK_BEFORE_RETRY,
  },
  {
    platform: 'netease',
    codes: ['NE_ENROLLMENT_REQUIRED'],
    message:
      '网易号尚未开通发文权限。请在网易号完成账号类别选择和入驻资料，获得发文权限后再重试这条任务。其他已就绪任务可以继续执行。',
    uncertain: CHECK_BEFORE_RETRY,
  },
  {
    platform: 'dayu',
    codes: ['DY_ADMISSION_REQUIRED'],
    message:
      '大鱼号尚未开通发文权限。请在大鱼号查看入驻审核进度，获得发文权限后再重试这条任务。其他已就绪任务可以继续执行。',
    uncertain: CHECK_BEFORE_RETRY,
  },
  {
    platform: 'bilibili',
    codes: ['BL_DAILY_QUOTA_EXCEEDED'],
    message:
      'B站提示当日投稿额度已用完，本次未继续提交。请保留或保存草稿，待平台额度恢复后再重试；其他平台任务会继续。',
    uncertain:
      'B站提示当日投稿额度已用完。请先核对本篇是否已提交，不要重复发布；其他平台任务会继续。',
    codeOnly: true,
  },
  {
    platform: 'bilibili',
    codes: ['BL_FORMAL_MEMBERSHIP_REQUIRED'],
    message:
      'B站账号需完成转正答题后才能发布专栏，本次未提交发布。请在B站完成转正，再回到 VYR 的发布记录重试。',
    uncertain: 'B站提交结果尚未确认。请先在B站核对这篇专栏是否已发布，再处理任务，避免重复发文。',
  },
  {
    platform: 'xiaohongshu',
    codes: ['XHS_TITLE_INVALID'],
    message:
      '小红书标题超出限制或格式无效，本次未提交发布。请点击“重新设置标题”，确认最终标题后创建新任务，旧记录会保留。',
    uncertain: CHECK_NOTE,
  },
  {
    platform: 'xiaohongshu',
    codes: ['XHS_LAYOUT_REVIEW_REQUIRED'],
    message:
      '小红书原稿和全部原图已填写并核对，排版成稿尚未完成自动核对，本次未提交发布。请在保留窗口点击“一键排版”并核对全部文字和配图，关闭窗口前先暂存草稿。',
    uncertain: CHECK_NOTE,
  },
  {
    platform: 'xiaohongshu',
    codes: ['XHS_IMAGE_PREVIEW_UNCONFIRMED'],
    message:
      '客户端尚未确认小红书当前配图预览，本次未提交发布。请保留窗口，在官方页面核对全部配图；预览恢复后再决定是否重试。',
    uncertain: CHECK_NOTE,
  },
  {
    platform: 'sohu',
    codes: ['SH_ACCOUNT_SETUP_REQUIRED'],
    message:
      '搜狐图片上传要求完善入驻信息。请在搜狐核对当前账号和入驻资料，处理后可以手动继续；其他任务会继续。',
    anyStage: true,
    codeOnly: true,
  },
  {
    platform: 'sohu',
    codes: ['SH_ACCOUNT_REVIEW_REQUIRED'],
    message:
      '搜狐号入驻审核未通过，暂时不能发布文章。请在搜狐修改注册信息，按页面要求补充规范的《搜狐号入驻授权书》并重新提交审核；其他发布任务会继续。',
    anyStage: true,
  },
  {
    platform: 'sohu',
    codes: ['SH_COVER_SELECTION_FAILED'],
    message:
      '搜狐封面未能从正文配图中选定。请在搜狐文章页的“封面”处检查图片，再回到 VYR 的发布记录重试。',
    'not-submitted':
      '搜狐封面未能从正文配图中选定。本次未提交发布。请在搜狐文章页的“封面”处检查图片，再回到 VYR 的发布记录重试。',
    uncertain:
      '搜狐封面未能从正文配图中选定。本次已进入提交阶段，请先到搜狐核对文章结果。确认未发布后，请在搜狐文章页的“封面”处检查图片，再回到 VYR 的发布记录重试。',
  },
  {
    platform: 'sohu',
    codes: ['SH_REALNAME_REQUIRED'],
    message:
      '搜狐账号尚未完成实名认证，暂时不能发布文章。请在搜狐完成实名认证，再回到 VYR 的发布记录重试。',
    'not-submitted':
      '搜狐账号尚未完成实名认证，暂时不能发布文章。本次未提交发布。请在搜狐完成实名认证，再回到 VYR 的发布记录重试。',
    uncertain:
      '搜狐账号尚未完成实名认证，暂时不能发布文章。本次已进入提交阶段，请先到搜狐核对文章结果，确认未发布后再重试。请先在搜狐完成实名认证。',
  },
]
