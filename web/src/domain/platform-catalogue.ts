import type { PlatformKey } from '#bridge/platforms.ts'

/** A publishing platform as pages show it, with the texts that lead through binding an account. */
export interface PlatformEntry {
  key: PlatformKey
  name: string
  icon: string
  /** Pages also use it with the alpha suffix "20", as a tint. */
  color: string
  desc: string
  browserLoginDesc: string
  /** `highlight` is the part of the text to emphasise. */
  steps: readonly { text: string; highlight?: string }[]
  accountNameHint: string
}

const ONE_CLICK = { text: '点击下方「一键登录」按钮', highlight: '一键登录' }

/** In the order in which pages list the platforms. */
const ENTRIES: Readonly<Record<PlatformKey, Omit<PlatformEntry, 'key'>>> = {
  baijiahao: {
    name: '百家号',
    icon: '📝',
    color: '#3B82F6',
    desc: '百度旗下内容平台，文心一言第一信源',
    browserLoginDesc:
      '点击「一键登录」后，系统会自动打开Chrome浏览器并跳转到百家号后台。你只需在浏览器中完成登录，系统会自动捕获Cookie并完成绑定。无需手动复制Cookie，登录即绑定。',
    steps: [
      ONE_CLICK,
      { text: '系统会自动打开Chrome浏览器，跳转到百家号后台' },
      { text: '在浏览器中完成登录（扫码或账号密码）' },
      { text: '登录成功后，系统会自动捕获Cookie并完成绑定' },
      { text: '绑定成功后浏览器会自动关闭' },
    ],
    accountNameHint: '填写你的百家号名称，方便后续识别管理',
  },
  toutiao: {
    name: '今日头条',
    icon: '📰',
    color: '#F43F5E',
    desc: '字节跳动资讯平台，豆包优先抓取',
    browserLoginDesc:
      '点击「一键登录」后，系统会自动打开Chrome浏览器并跳转到头条号后台。你只需在浏览器中完成登录，系统会自动捕获Cookie并完成绑定。无需手动复制Cookie，登录即绑定。',
    steps: [
      ONE_CLICK,
      { text: '系统会自动打开Chrome浏览器，跳转到头条号后台' },
      { text: '在浏览器中完成登录（扫码或账号密码）' },
      { text: '登录成功后，系统会自动捕获Cookie并完成绑定' },
      { text: '绑定成功后浏览器会自动关闭' },
    ],
    accountNameHint: '填写你的头条号名称，方便后续识别管理',
  },
  dayu: {
    name: '大鱼号',
    icon: '🐟',
    color: '#F59E0B',
    desc: '阿里文娱平台，千问生态内容源',
    browserLoginDesc:
      '点击「一键登录」后，系统会自动打开Chrome浏览器并跳转到大鱼号后台。你只需在浏览器中完成登录，系统会自动捕获Cookie并完成绑定。',
    steps: [
      ONE_CLICK,
      { text: '系统会自动打开Chrome浏览器，跳转到大鱼号后台' },
      { text: '在浏览器中完成登录' },
      { text: '登录成功后，系统会自动捕获Cookie并完成绑定' },
    ],
    accountNameHint: '填写你的大鱼号名称，方便后续识别管理',
  },
  sohu: {
    name: '搜狐号',
    icon: '📡',
    color: '#EC4899',
    desc: '搜狐自媒体，搜索引擎权重高',
    browserLoginDesc:
      '点击「一键登录」后，系统会自动打开Chrome浏览器并跳转到搜狐号后台。你只需在浏览器中完成登录，系统会自动捕获Cookie并完成绑定。',
    steps: [
      ONE_CLICK,
      { text: '系统会自动打开Chrome浏览器，跳转到搜狐号后台' },
      { text: '在浏览器中完成登录' },
      { text: '登录成功后，系统会自动捕获Cookie并完成绑定' },
    ],
    accountNameHint: '填写你的搜狐号名称，方便后续识别管理',
  },
  wechat_mp: {
    name: '微信公众号',
    icon: '💬',
    color: '#07C160',
    desc: '微信公众平台图文内容，元宝与微信生态优先触达',
    browserLoginDesc:
      '点击「一键登录」后，系统会打开微信公众平台。请扫码登录并进入公众号后台，登录完成后点击完成绑定。',
    steps: [
      ONE_CLICK,
      { text: '在微信公众平台完成扫码登录' },
      { text: '进入公众号后台后点击完成绑定' },
    ],
    accountNameHint: '填写公众号名称，方便后续识别管理',
  },
  zhihu: {
    name: '知乎文章',
    icon: '📘',
    color: '#1677FF',
    desc: '知乎创作中心长文内容，适合专业问答与经验沉淀',
    browserLoginDesc:
      '点击「一键登录」后，系统会打开知乎创作后台。请完成登录并进入创作中心，登录完成后点击完成绑定。',
    steps: [ONE_CLICK, { text: '在知乎完成账号登录' }, { text: '进入创作中心后点击完成绑定' }],
    accountNameHint: '填写知乎账号名称，方便后续识别管理',
  },
  xiaohongshu: {
    name: '小红书',
    icon: '📕',
    color: '#FF2442',
    desc: '小红书创作者笔记，适合图文种草与话题分发',
    browserLoginDesc:
      '点击「一键登录」后，系统会打开小红书创作者服务平台。请完成登录并进入创作者后台，登录完成后点击完成绑定。',
    steps: [
      ONE_CLICK,
      { text: '在小红书创作者服务平台完成登录' },
      { text: '进入创作者后台后点击完成绑定' },
    ],
    accountNameHint: '填写小红书账号名称，方便后续识别管理',
  },
  ctrip: {
    name: '携程旅行',
    icon: '✈️',
    color: '#2878FF',
    desc: '携程内容中心图文发布，适合旅行攻略与目的地种草内容',
    browserLoginDesc:
      '点击「一键登录」后，系统会打开携程内容中心。完成登录并进入内容后台后点击完成绑定，凭证仅保存在当前桌面端。',
    steps: [
      ONE_CLICK,
      { text: '在携程内容中心完成个人、机构或商家账号登录' },
      { text: '进入内容后台后点击完成绑定' },
    ],
    accountNameHint: '填写携程内容中心账号名称，方便后续识别管理',
  },
  bilibili: {
    name: '哔哩哔哩专栏',
    icon: '📺',
    color: '#00AEEC',
    desc: '哔哩哔哩创作中心专栏投稿，适合知识分享与深度图文内容',
    browserLoginDesc:
      '点击「一键登录」后，系统会打开哔哩哔哩创作中心。完成登录并进入创作中心后点击完成绑定，凭证仅保存在当前桌面端。',
    steps: [
      ONE_CLICK,
      { text: '在哔哩哔哩创作中心完成账号登录' },
      { text: '进入创作中心后点击完成绑定' },
    ],
    accountNameHint: '填写哔哩哔哩账号名称，方便后续识别管理',
  },
  netease: {
    name: '网易号',
    icon: '📰',
    color: '#E53935',
    desc: '网易号创作者平台图文内容，适合资讯与深度文章分发',
    browserLoginDesc:
      '点击“一键登录”后，系统会打开网易号创作者后台。完成登录并进入后台首页后点击完成绑定，凭证仅保存在当前桌面端。',
    steps: [
      { text: '点击下方“一键登录”按钮', highlight: '一键登录' },
      { text: '在网易号后台完成账号登录' },
      { text: '进入网易号创作者后台后点击完成绑定' },
    ],
    accountNameHint: '填写网易号账号名称，方便后续识别管理',
  },
  csdn: {
    name: 'CSDN',
    icon: '💻',
    color: '#FC5531',
    desc: 'CSDN 技术社区博客，适合技术文章与开发经验沉淀',
    browserLoginDesc:
      '点击「一键登录」后，系统会打开 CSDN 创作者中心。请完成登录并进入创作者中心，登录完成后点击完成绑定。',
    steps: [ONE_CLICK, { text: '在 CSDN 完成账号登录' }, { text: '进入创作者中心后点击完成绑定' }],
    accountNameHint: '填写你的 CSDN 账号名称，方便后续识别管理',
  },
  douyin: {
    name: '抖音图文',
    icon: '🎵',
    color: '#111827',
    desc: '抖音创作者服务平台图文笔记与短视频发布，豆包与抖音搜索优先信源',
    browserLoginDesc:
      '点击「一键登录」后，系统会打开抖音创作者服务平台。请使用抖音 App 扫码登录并进入创作者后台，登录完成后点击完成绑定，凭证仅保存在当前桌面端。',
    steps: [
      ONE_CLICK,
      { text: '在抖音创作者服务平台完成扫码或账号登录' },
      { text: '进入创作者服务平台首页后点击完成绑定' },
    ],
    accountNameHint: '填写你的抖音账号名称，方便后续识别管理',
  },
}

export const PlatformCatalogue: readonly PlatformEntry[] = Object.entries(ENTRIES).map(
  ([key, entry]) => ({ key: key as PlatformKey, ...entry }),
)

/** The key itself when no platform has it. */
export function platformDisplayName(key: string): string {
  return PlatformCatalogue.find((platform) => platform.key === key)?.name || key
}
