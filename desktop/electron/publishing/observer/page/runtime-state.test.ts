import { describe, expect, test } from 'vitest'
import source from './runtime-state.page.ts?page'
import { ask, frameOf, matched, NOW, showPage, TITLE } from './testing.ts'

const ORIGINS: Record<string, string> = {
  zhihu: 'https://zhuanlan.zhihu.com',
  sohu: 'https://mp.sohu.com',
  netease: 'https://mp.163.com',
  toutiao: 'https://mp.toutiao.com',
  baijiahao: 'https://baijiahao.baidu.com',
  dayu: 'https://mp.dayu.com',
  wechat_mp: 'https://mp.weixin.qq.com',
  bilibili: 'https://member.bilibili.com',
  douyin: 'https://creator.douyin.com',
}

const SLIDER = '<p>安全验证：拖动滑块完成拼图</p>'
const EDITOR =
  '<textarea placeholder="请输入标题"></textarea><div contenteditable="true">正文</div>'
const CHAT = '<textarea placeholder="有问题就问客服"></textarea>'
const WECHAT_LOGIN = '<h2>登录</h2><a>使用账号登录</a>'
const APP_LOGIN = '<p>请使用知乎 App 扫码登录</p>'
const REAL_NAME = '<button>去实名认证</button>'
const REQUIREMENT = '<p>请完善账号信息，解锁发布文章等权益</p>'
const ADMISSION = '<p>入驻资料正在审核中，写文章功能暂未开通</p>'
const BAIDU_FRAME = frameOf('src="https://wappass.baidu.com/static/captcha/a.html"')

const row = (status: string, time = '今天 10:20') =>
  `<li><a href="https://a.example/1">${TITLE}</a> <span>${status}</span> <span>${time}</span></li>`

/** A place is a platform's key and a path on its host. */
async function observe(place: string, html: string, recheck = false): Promise<unknown> {
  const [platformKey = '', path = '/'] = place.split(' ')
  await showPage(new URL(path, ORIGINS[platformKey]).href, html)
  return ask(platformKey, { recheck })
}

describe('what a page waits for', () => {
  test.each([
    ['a slider over a published row', 'zhihu', SLIDER + row('已发布'), 'verification'],
    [
      'instructions in the article',
      'zhihu',
      `<div contenteditable="true">${SLIDER}</div>`,
      'normal',
    ],
    [
      'instructions in a hidden dialog',
      'zhihu',
      `<div aria-hidden="true">${SLIDER}</div>`,
      'normal',
    ],
    ['our own notice', 'zhihu', `<div id="vyr-publishing-error">${SLIDER}</div>`, 'normal'],
    ['a toast', 'zhihu', '<div role="alert">请输入验证码</div>', 'verification'],
    ['its own panel', 'bilibili', '<div class="geetest_box">…</div>', 'verification'],
    [
      'its panel on another host',
      'bilibili //www.bilibili.com',
      '<p class="geetest_box">…</p>',
      'normal',
    ],
    ['its own container', 'douyin', '<div id="captcha_container">…</div>', 'verification'],
    ['a frame by its title', 'zhihu', frameOf('title="百度安全验证"'), 'verification'],
    ['the common frame', 'zhihu', frameOf('src="https://captcha.qq.com/verify/1"'), 'verification'],
    ['a look-alike of it', 'zhihu', frameOf('src="https://captcha.qq.com/verifying"'), 'normal'],
    ['its own frame', 'baijiahao', BAIDU_FRAME, 'verification'],
    ["another platform's frame", 'zhihu', BAIDU_FRAME, 'normal'],
    ['its own frame', 'douyin', frameOf('src="https://a.snssdk.com/Verify"'), 'verification'],
    ['the login page', 'wechat_mp', WECHAT_LOGIN, 'login'],
    ['the same words beside an editor', 'wechat_mp', WECHAT_LOGIN + EDITOR, 'normal'],
    ['a scan with the app', 'zhihu', APP_LOGIN, 'login'],
    [
      'the same with a hidden editor',
      'zhihu',
      `${APP_LOGIN}<textarea hidden></textarea>`,
      'normal',
    ],
    [
      'a scan by the administrator',
      'wechat_mp',
      '<div role="dialog">请管理员扫码<img></div>',
      'admin-scan',
    ],
    ['the same without a code', 'wechat_mp', '<div role="dialog">请管理员扫码</div>', 'normal'],
    ['a requirement', 'zhihu', '<p>请先完成实名认证后发布</p>', 'account-action'],
    [
      'the registration',
      'netease /subscribe_v4/index.html#/layout/register?a',
      '<p>选择账号类别</p><p>填写账号信息</p>',
      'account-action',
    ],
    ['a missing real name', 'sohu', '<p>您的账号未实名</p>', 'account-action'],
    [
      'the wizard',
      'sohu /mpfe/v4/register/step2/',
      '<b>选择类型</b><b>搜狐号信息</b><b>运营者信息</b>',
      'account-action',
    ],
    [
      'dynamics only',
      'sohu /home',
      `${REAL_NAME}<a href="/mpfe/v4/contentManagement/news/addmoment">发布</a>`,
      'account-action',
    ],
    [
      'articles too',
      'sohu /home',
      `${REAL_NAME}<a href="/mpfe/v4/contentManagement/news/addarticle">发布</a>`,
      'normal',
    ],
    [
      'the admission text beside an editor',
      'dayu /dashboard/article/write',
      ADMISSION + EDITOR,
      'normal',
    ],
  ])('%s (%s)', async (_what, place, html, state) => {
    expect(await observe(place, html)).toEqual({ state })
  })

  test("Dayu's admission review may be waited out by reloading", async () => {
    expect(await observe('dayu /dashboard/article/write', ADMISSION)).toEqual({
      state: 'account-action',
      evidence: 'account-review',
      refreshable: true,
    })
  })
})

describe('what the platform says by itself', () => {
  const WORDS = '买家请先阅读说明书。请先完成实名认证后再使用远程控制。'
  const REQUIREMENT_LINE = '请先完成实名认证后再使用远程控制。'
  const DEMAND = '请先完成实名认证后发布'
  const editor = (html: string) => `<div contenteditable="true">${html}</div>`

  test.each([
    ['a tip that waits in a title bar', `<div>发布<div hidden>${SLIDER}</div></div>`, 'normal'],
    [
      'a dialog with a style',
      `<div>${SLIDER}<style>${'.a{}'.repeat(200)}</style></div>`,
      'verification',
    ],
    ['a transparent tip', `<div>发布<b style="opacity: 0">${REQUIREMENT_LINE}</b></div>`, 'normal'],
    ["a script's words", `<div>发布<script>'请先完成实名认证后发布'</script></div>`, 'normal'],
    ["an icon's title", `<div><svg><title>安全验证</title></svg>请按顺序点击图标</div>`, 'normal'],
    [
      'a toast with a waiting part',
      '<div role="alert">已保存<b style="display:none">请输入验证码</b></div>',
      'normal',
    ],
    [
      'a demand in the frame around an editor',
      `<div><div>${editor('<p>正文</p>')}</div><section>提示<p>${DEMAND}</p></section></div>`,
      'account-action',
    ],
    [
      'a demand in a form that asks for the children',
      `<form><input name="children">${editor('正文')}<p>${DEMAND}</p></form>`,
      'account-action',
    ],
    ['the words of a published text', `<div><article>${DEMAND}</article></div>`, 'normal'],
    [
      'a demand in pieces, with an icon',
      '<p>请先<b>完成</b><i aria-hidden="true">图</i>实名认证后发布</p>',
      'account-action',
    ],
    [
      'instructions with many words',
      `<div>请按顺序点击${'字'.repeat(600)}验证码</div>`,
      'verification',
    ],
    [
      'a demand behind a long text',
      `<div>${'字'.repeat(2000)}<p>${DEMAND}</p></div>`,
      'account-action',
    ],
    [
      'a demand around a long text that waits',
      `<div>请先完成<b style="display: none">${'藏'.repeat(2000)}</b>实名认证后发布</div>`,
      'account-action',
    ],
    [
      'a demand that shows in something hidden',
      `<div style="visibility: hidden">藏<p style="visibility: visible">${DEMAND}</p></div>`,
      'account-action',
    ],
    ['a demand in a closed panel', `<div style="display: none"><p>${DEMAND}</p></div>`, 'normal'],
    [
      'a preview of the article',
      `${editor(`<p>${WORDS}</p><p>${REQUIREMENT_LINE}</p>`)}<aside><p>${WORDS}</p><p>${REQUIREMENT_LINE}</p></aside>`,
      'normal',
    ],
    [
      'a preview of its Markdown',
      `<textarea>**请先完成实名认证后**[再使用](https://a.example/1)远程控制。</textarea>
       <div><p><b>请先完成实名认证后</b><a>再使用</a>远程控制。</p></div>`,
      'normal',
    ],
    [
      'a preview of a text in which administrators scan',
      `${editor('<p>小区管理员提醒业主：扫码即可预约。</p>')}
       <div role="dialog">预览<p>小区管理员提醒业主：扫码即可预约。</p><img><button>发布</button></div>`,
      'normal',
    ],
    [
      'a toast that repeats the article',
      `${editor('<p>登录时请输入验证码，再按确定。</p>')}<div role="alert">登录时请输入验证码，再按确定。</div>`,
      'normal',
    ],
    [
      'a preview of a short line',
      `${editor('<p>登录</p><p>请先完成实名认证后</p>')}<p>请先完成实名认证后</p>`,
      'normal',
    ],
    [
      'a long dialog whose end is still to be drawn',
      `<div role="dialog"><img width="9" height="9">${'字'.repeat(2000)}
       <p style="content-visibility: auto">请管理员扫码</p></div>`,
      'admin-scan',
    ],
    [
      'a demand beside such a preview',
      `${editor(`<p>${REQUIREMENT_LINE}</p>`)}<p>${REQUIREMENT_LINE}</p><p>请先完成实名认证后发布</p>`,
      'account-action',
    ],
    [
      "an older work's title",
      '<div class="note-card"><a>请先完成实名认证再预约安装</a> 今天 10:20</div>',
      'normal',
    ],
    [
      'an article on its public page',
      `<h1>${TITLE}</h1><div class="opus-module-content"><p>${REQUIREMENT_LINE}</p></div>`,
      'normal',
    ],
  ])('%s', async (_what, html, state) => {
    expect(await observe('zhihu', html)).toEqual({ state })
  })
})

const TOUTIAO = 'toutiao /profile_v4/graphic/articles'
const wrapped = (outer: string, header: string, time: string) =>
  `<div class="${outer}"><div class="${header}"><a>${TITLE}</a><i>${time}</i></div><i>已发布</i></div>`
const DAYU_ITEM = 'contents-publish-content_list_item_content'

describe('rows of any list', () => {
  const normal = { state: 'normal' }
  test.each<[string, string, string, object]>([
    ['under review', 'zhihu', row('审核中'), matched('pending-review')],
    [
      'rejected',
      'zhihu',
      row('未通过', '2025-05-20 09:00:10'),
      matched('review-rejected', '2025-05-20T09:00:10'),
    ],
    ['a draft', 'zhihu', row('草稿'), normal],
    ['the title twice', 'zhihu', row('已发布') + row('已发布'), normal],
    ['beside an editor', 'zhihu', `${row('已发布')}<textarea hidden></textarea>`, normal],
    ['a day that no calendar has', 'zhihu', row('已发布', '2025-02-30 10:00'), normal],
    ['a short date elsewhere', 'zhihu', row('已发布', '05-20 10:00'), normal],
    ["a neighbour's status", 'zhihu', wrapped('list', 'item', '今天 10:20'), normal],
    [
      'a known header',
      TOUTIAO,
      wrapped('article-card-bone', 'title-wrap', '12-31 23:50'),
      matched('published-record', '2024-12-31T23:50'),
    ],
    [
      'a known header',
      'dayu /dashboard/contents/',
      wrapped(DAYU_ITEM, `${DAYU_ITEM}_header`, '今天 10:20'),
      matched('published-record'),
    ],
    [
      'under a banner',
      TOUTIAO,
      `${REQUIREMENT}${row('审核中')}<textarea hidden></textarea>`,
      matched('pending-review'),
    ],
    ['the banner alone', TOUTIAO, REQUIREMENT, { state: 'account-action' }],
    [
      'under a banner elsewhere',
      'toutiao',
      REQUIREMENT + row('审核中'),
      { state: 'account-action' },
    ],
  ])('%s (%s)', async (_what, place, html, expected) => {
    expect(await observe(place, html)).toEqual(expected)
  })

  test('an empty title matches nothing', async () => {
    await showPage('https://a.example/', row('已发布').replace(TITLE, '<img width="9" height="9">'))
    expect(ask('zhihu', { title: ' ' })).toEqual(normal)
  })
})

describe('a recheck', () => {
  const published = { ...matched('published-record'), url: 'https://a.example/1' }
  const cover = '<div style="position: fixed; inset: 0"></div>'
  test.each<[string, string, string, object]>([
    [
      'of a published row',
      TOUTIAO,
      row('已发布'),
      { ...published, target: expect.objectContaining({ x: expect.any(Number) }) },
    ],
    ['of a covered one', TOUTIAO, row('已发布') + cover, published],
    [
      'of one taken down',
      'dayu /dashboard/contents',
      row('已下线'),
      { ...matched('not-published'), evidence: undefined },
    ],
    [
      'without a record around the title',
      TOUTIAO,
      row('已发布').replaceAll('li>', 'div>'),
      { state: 'not-found' },
    ],
    [
      "with a neighbour's status",
      TOUTIAO,
      `<div><li><a>${TITLE}</a></li><i>已下线</i><i>今天10:20</i></div>`,
      { state: 'not-found' },
    ],
    ['of 30 February', TOUTIAO, row('已发布', '02-30 10:00'), { state: 'ambiguous' }],
    ['of the title twice', TOUTIAO, row('已发布') + row('草稿'), { state: 'ambiguous' }],
    ['beside an editor', TOUTIAO, row('已发布') + EDITOR, { state: 'not-found' }],
    ['beside a chat', TOUTIAO, row('审核中') + CHAT, matched('pending-review')],
    ['under a slider', TOUTIAO, SLIDER + row('已发布'), { state: 'verification' }],
    ['outside any list', 'toutiao', '<p>首页</p>', { state: 'normal' }],
  ])('%s', async (_what, place, html, expected) => {
    expect(await observe(place, html, true)).toEqual({ ...expected, recheckVersion: 1 })
  })
})

test('the text that is sent to a page runs there alone and changes nothing', async () => {
  await showPage('https://a.example/', row('审核中'))
  const before = document.documentElement.outerHTML
  const module = `data:text/javascript,${encodeURIComponent(`export default ${source}`)}`
  const { default: run } = (await import(/* @vite-ignore */ module)) as {
    default: (command: string, input?: object) => unknown
  }
  expect(run('', { platformKey: 'zhihu', title: TITLE, now: NOW })).toEqual(
    matched('pending-review'),
  )
  expect(run('')).toEqual({ state: 'normal' })
  for (const mode of ['recheck', 'snapshot', 'diagnostic']) run('', { [mode]: true })
  expect(document.documentElement.outerHTML).toBe(before)
})
