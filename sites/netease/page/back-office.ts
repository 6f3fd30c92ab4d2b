import { hasVariant, openEditor } from '../../kit/page/editor-kit.ts'
import { element, renderLate } from '../../kit/page/page-kit.ts'
import { make } from '../../kit/page/widgets.ts'
import { showEditor } from './editor.ts'
import './back-office.css'

const ENROLMENT = `<div>
  <h2>入驻网易号</h2>
  <nav><span>选择账号类别</span><span>填写账号信息</span><span>等待审核</span></nav>
</div>`

function showRoute(): void {
  // What a route draws late goes nowhere once the next one has taken its place.
  const view = document.createElement('main')
  element('main').replaceWith(view)
  if (location.hash === '#/content-manage') renderLate(() => void showPosts(view))
  if (location.hash === '#/layout/register') renderLate(() => view.append(make(ENROLMENT)))
  if (location.hash === '#/article-publish') openEditor(() => view.isConnected && write(view))
}

function write(view: HTMLElement): void {
  if (hasVariant('enrolment-form')) location.replace('/subscribe_v4/index.html#/layout/register')
  else if (hasVariant('account-offline')) view.append(make('<p>您的账号未上线，暂不支持发布</p>'))
  else showEditor(view)
}

async function showPosts(view: HTMLElement): Promise<void> {
  const reply = await fetch('/wemedia/content/list.do')
  if (reply.status === 401) return location.reload()
  const cards = (await reply.json()) as string[]
  view.append(make('<h2>全部内容</h2>'), ...cards.map(make))
}

addEventListener('hashchange', showRoute)
showRoute()
