import { beijingTime } from '../../kit/beijing-time.ts'
import { element } from '../../kit/page/page-kit.ts'
import { make, part } from '../../kit/page/widgets.ts'
import { WORK_LIST_PATH, type ListedWork } from './work-contract.ts'
import '../../kit/page/editor-kit.css'
import './creator.css'

async function showWorks(): Promise<void> {
  const reply = await fetch(`${WORK_LIST_PATH}?status=0&count=12`)
  const { aweme_list: works = [] } = (await reply.json()) as { aweme_list?: ListedWork[] }
  element('main').replaceChildren(...works.map(card))
}

function card({ desc, create_time: createdAtS, status }: ListedWork): HTMLElement {
  const time = beijingTime(createdAtS * 1000).replace(/-(..)-(..) (.....).*/u, '年$1月$2日 $3')
  const work = make(`<article class="creator-work-card-x post-card">
    <div class="creator-work-card__title"></div>
    <div class="muted">
      <span>${time}</span><span class="creator-work-card__labels">${badge(status)}</span>
      <span>播放</span><span class="metric-value-x">0</span>
    </div>
  </article>`)
  part(work, '.creator-work-card__title').textContent = desc
  return work
}

function badge(status: ListedWork['status']): string {
  if (status.in_reviewing) return '审核中'
  if (status.is_prohibited) return '未通过'
  return status.is_private ? '仅自己可见' : ''
}

void showWorks()
