import { hasVariant } from '../../kit/page/editor-kit.ts'
import { element, renderLate } from '../../kit/page/page-kit.ts'
import { make, offerChoices, part } from '../../kit/page/widgets.ts'
import { POSTED_PATH } from './note-contract.ts'
import { send } from './requests.ts'
import './editor.css'

const TABS = ['全部笔记', '已发布', '审核中', '未通过']

interface Note {
  id: string
  display_title: string
}

async function showTab(name: string): Promise<void> {
  for (const tab of document.querySelectorAll('.tab-item')) {
    tab.classList.toggle('tab-item--active', tab.textContent === name)
  }
  const list = element('.notes')
  list.replaceChildren(make('<p class="note-manager-skeleton-loading muted">加载中</p>'))
  const reply = await send('GET', `${POSTED_PATH}?tab=${TABS.indexOf(name)}&page=0`)
  list.replaceChildren(...((reply as { data?: { notes: Note[] } }).data?.notes ?? []).map(card))
}

function card({ id, display_title: title }: Note): HTMLElement {
  const note = make(`<div class="note-card post-card">
    <div class="note-card__title"></div>
    <a href="/publish/update?id=${id}&noteType=normal">编辑</a>
  </div>`)
  note.dataset.impression = JSON.stringify({ noteTarget: { value: { noteId: id } } })
  part(note, '.note-card__title').textContent = title
  return note
}

element('main').append(
  make(`<div class="notes-container">
    <div class="tab-list tabs"></div>
    <div class="notes"><p class="note-manager-skeleton-loading muted">加载中</p></div>
  </div>`),
)
renderLate(() => {
  offerChoices(
    element('.tab-list'),
    '<div class="tab-item"></div>',
    TABS,
    (name) => void showTab(name),
  )
  void showTab(hasVariant('tab-chosen') ? '已发布' : '全部笔记')
})
