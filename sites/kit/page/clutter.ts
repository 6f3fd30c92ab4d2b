/**
 * Puts into a page what real pages are full of. The site's own scripts know nothing of it, and none
 * of it is a title, a body or a dialog of the site's.
 */
import type { Clutter } from '../clutter.ts'
import { make, part } from './widgets.ts'

const kinds = new Set((document.currentScript?.dataset['clutter'] ?? '').split(' ') as Clutter[])

/** What people write in, with what lies in it. A framework's own markup in there is left alone. */
const EDITABLE = '[contenteditable], textarea, .CodeMirror'
const CONTROLS = 'button, [role="button"]'
const READ_PLACES = '[role="dialog"], .floating, .field, .brand, fieldset'

/** One is drawn, the other a sign of an icon font. */
const ICON = `<i><svg width="1" height="1"><title>图标</title><path d="M0 0h1v1z"/></svg>\ue61a</i>`
const TIP = `<span><span style="display: none">请先上传封面</span>
  <span style="position: absolute; opacity: 0; pointer-events: none">快捷键</span></span>`
const ERROR_LINES = `<div>
  <span hidden>重新上传</span><span style="display: none">上传失败，请上传封面</span>
  <span style="display: none">上传中</span><span style="position: absolute; visibility: hidden">保存失败</span>
  <span style="display: none">安全验证：拖动滑块完成拼图</span>
</div>`
const EMBEDDED = `<div><style>.tip::after { content: '发布失败' }</style>
  <script>const words = '保存失败，请完成下方验证后继续操作'</script></div>`
const WAITING_DIALOGS = `<div>
  <div role="dialog" style="display: none"><h2>安全验证</h2>请完成下方验证后继续操作</div>
  <div style="display: none">请先完成实名认证后再发布文章</div>
  <div role="alert" hidden>操作频繁，请输入验证码</div>
  <div role="dialog" style="display: none">管理员请用手机扫码确认<img alt=""></div>
</div>`
const FIELDS = `<form>
  <label><input type="checkbox"> 仅看原创</label> <label><input type="radio" name="order"> 按时间</label>
  <select><option>全部</option><option>已归档</option></select>
  <input readonly placeholder="请选择"> <input placeholder="问问创作助手">
</form>`
/** Works of others. Among them is one of the platform's own, whichever it is. */
const WORKS = [
  'https://zhuanlan.zhihu.com/p/600000001',
  'https://blog.csdn.net/others/article/details/600000001',
  'https://www.163.com/dy/article/ABCDEFGH01234567.html',
  'https://www.sohu.com/a/600000001_100000001',
  'https://baijiahao.baidu.com/s?id=1600000000000000001',
  'https://www.bilibili.com/opus/600000000000000001',
  'https://www.toutiao.com/article/7000000000000000001/',
  'https://www.douyin.com/note/7000000000000000001',
  'https://mp.weixin.qq.com/s/AbCdEfGhIjKlMnOpQrStUv',
  'https://www.xiaohongshu.com/explore/600000000000000000000001',
]
const LINKS = `<p>大家在看 ${WORKS.map((work) => `<a href="${work}">滤芯多久换一次</a>`).join(' ')}</p>`

/** The author's own first post, or else one of somebody else's on each platform. */
async function notices(): Promise<HTMLElement> {
  const reply = await fetch('/witness/first-post')
  const post = (await reply.json()) as { title: string; url: string } | null
  const title = post?.title ?? '滤芯多久换一次'
  const links = (post ? [post.url] : WORKS).map((url) => `<a href="${url}">查看文章</a>`)
  return make(`<div>
    <div role="alert">您的作品《${title}》因含违规内容被限制推荐</div>
    <p>发布成功！您的文章《${title}》已发布 ${links.join(' ')}</p>
    <p>小贴士：没有封面？请设置封面后再发布</p>
  </div>`)
}

/** What a platform tells all its authors, and how many milliseconds after the page. */
const NEWS = [
  [600, '平台规则更新：发布违规内容的账号将被封禁'],
  [1300, '您的账号有内容违规，部分功能暂时受到限制'],
  [3300, '您有一篇作品因含敏感内容审核失败'],
] as const

const seen = new WeakSet<Element>()

/** Each place gets its clutter once; what a framework draws anew gets it again. */
function clutter(): void {
  for (const control of fresh(CONTROLS)) {
    if (kinds.has('icons')) control.prepend(make(ICON))
    if (kinds.has('hidden-words')) control.append(make(TIP))
  }
  for (const place of fresh(READ_PLACES)) {
    if (kinds.has('icons')) place.append(make(EMBEDDED))
    if (kinds.has('hidden-words')) place.append(make(ERROR_LINES))
  }
}

function fresh(selector: string): Element[] {
  const found = [...document.querySelectorAll(selector)].filter(
    (element) => !seen.has(element) && !element.closest(EDITABLE),
  )
  for (const element of found) seen.add(element)
  return found
}

function fields(): HTMLElement {
  const form = make(FIELDS)
  // As frameworks do it: the page's markup has no such value.
  part<HTMLInputElement>(form, '[readonly]').value = '全部作品'
  return form
}

/** The phone shows what the page's largest editor holds, a moment later. */
function showPreview(): void {
  const preview = make('<aside id="phone"></aside>')
  setInterval(() => {
    const title = document.querySelector<HTMLInputElement>('[placeholder*="标题"]')
    const [body] = editors().toSorted((one, other) => other.innerHTML.length - one.innerHTML.length)
    if (!title || !body) return preview.remove()
    const copy = body.cloneNode(true) as HTMLElement
    for (const element of copy.querySelectorAll('*')) {
      for (const name of element.getAttributeNames()) {
        if (name !== 'src') element.removeAttribute(name)
      }
    }
    const heading = make('<h4></h4>')
    heading.textContent = title.value ?? title.textContent
    copy.prepend(heading)
    // A page at rest stays at rest.
    if (preview.innerHTML !== copy.innerHTML) preview.innerHTML = copy.innerHTML
    if (!preview.isConnected) document.body.append(preview)
  }, 300)
}

function editors(): HTMLElement[] {
  const frames = [...document.querySelectorAll('iframe')].map((frame) => frame.contentDocument)
  return [document, ...frames].flatMap((root) => [
    ...(root?.querySelectorAll<HTMLElement>('[contenteditable="true"]') ?? []),
  ])
}

/** A page that stays blank has nothing else on it either. */
function begin(): void {
  if (!document.body.innerText.trim()) return void setTimeout(begin, 50)
  if (kinds.has('hidden-words')) document.body.append(make(WAITING_DIALOGS))
  if (kinds.has('fields')) document.body.append(fields())
  if (kinds.has('links')) document.body.append(make(LINKS))
  if (kinds.has('notices')) {
    // Its place is kept, or it would push a control from under the mouse of whoever clicks.
    const place = make('<div style="height: 10em; overflow: auto"></div>')
    document.body.prepend(place)
    void notices().then((shown) => place.append(shown))
    const tell = (text: string) =>
      place.append(make(`<div class="news-toast" role="alert">${text}</div>`))
    for (const [delayMs, text] of NEWS) setTimeout(tell, delayMs, text)
  }
  if (kinds.has('preview')) showPreview()
  clutter()
  new MutationObserver(clutter).observe(document.body, { childList: true, subtree: true })
}

begin()
