/*
 * Lets the user arrange the content of the other tabs within the draft. The full layout is worked
 * out from the draft on each render, and each row changes its own entry in it and stores the whole
 * result back. Storing also locks the layout, so any edit of a row locks it, while the button at
 * the top locks it as it stands or removes it. The filter only narrows which rows are shown;
 * positions and moves always refer to the full layout.
 */
import { useState } from 'react'
import { Link } from 'react-router'
import { swapped } from '../../../../domain/swapped.ts'
import { Button } from '../../../../ui/controls/Button.tsx'
import { Chip } from '../../../../ui/status/Chip.tsx'
import { Choice, pageOptions, Pills } from '../choice-controls.tsx'
import {
  CONTENT_SOURCES,
  contentSectionLayout,
  isPlacement,
  PLACEMENT_LABELS,
  withLayout,
  zoneNeighbour,
  type ContentPlacement,
} from '../model/content-layout.ts'
import { PanelFold, type DraftPanelProps } from './PanelFold.tsx'

const PLACEMENTS = Object.entries(PLACEMENT_LABELS).map(([value, label]) => ({ value, label }))

/**
 * `text` describes the present state, but `button` and `notice` belong to the step out of it, so
 * the notice here speaks of unlocking.
 */
const LOCKED = {
  badge: '已锁定防覆盖',
  text: '已锁定自定义编排：保存草稿后，后续点击 AI 重新生成官网也会自动保留以下位置与顺序。',
  button: '恢复默认编排',
  notice: '已解除栏目锁定并恢复默认编排，保存草稿后生效。',
}
const UNLOCKED = {
  badge: '默认编排',
  text: '调整任意栏目的页面、槽位或先后顺序后将自动锁定，防止后续 AI 重生覆盖。',
  button: '锁定当前编排',
  notice: '已锁定当前栏目展示位置与顺序；保存草稿后，后续 AI 重新生成不会覆盖该编排。',
}

/** On which page, where and in which order the content of the other tabs is shown. */
export function ContentLayoutEditor(props: DraftPanelProps) {
  const { workspace, draft, view } = props
  const [filter, setFilter] = useState('all')
  // Rows rely on these very objects: `here` and `layout` share their entries, and both `includes`
  // and `indexOf` compare by identity. Copying the entries in between would break them.
  const layout = contentSectionLayout(draft)
  const texts = draft.contentLayoutLocked ? LOCKED : UNLOCKED
  const { slug = 'home', title = '' } = view.page ?? {}
  // Hidden entries keep a page but don't count as shown on it, so they appear only under the
  // filter for all.
  const here = layout.filter(({ page, placement }) => page === slug && placement !== 'hidden')

  const toggleLock = () => {
    // Unlocking drops the stored layout, after which the usual places apply again. Locking stores
    // the layout now on screen, including entries that were only filled in by default.
    workspace.editDraft(withLayout(draft, draft.contentLayoutLocked ? undefined : layout))
    // `texts` was chosen before the edit, so the notice matches the step just taken.
    workspace.notify(texts.notice)
  }

  return (
    <PanelFold open title="原菜单栏目编排与顺序" badge={texts.badge}>
      <div className="grid gap-2">
        <div className="flex items-center gap-3">
          <p className="soft cap flex-1">{texts.text}</p>
          <Button small disabled={workspace.locked} onClick={toggleLock}>
            {texts.button}
          </Button>
        </div>
        <Pills
          label="筛选管理栏目"
          options={[
            { value: 'all', label: `全站栏目 (${layout.length})` },
            { value: 'current', label: `当前页：${title} (${here.length})` },
          ]}
          value={filter}
          onChange={setFilter}
        />
        <p className="muted cap">空栏目自动隐藏 · 友情链接固定在页脚</p>
      </div>
      {(filter === 'all' ? layout : here).map((entry) => (
        <ManagedContentRow
          key={entry.source}
          {...props}
          layout={layout}
          entry={entry}
          isHere={here.includes(entry)}
        />
      ))}
    </PanelFold>
  )
}

interface ManagedContentRowProps extends DraftPanelProps {
  layout: ContentPlacement[]
  /**
   * Has to be an element of `layout` itself. For a copy, `indexOf` gives -1, and `with(-1, …)`
   * would overwrite the last entry.
   */
  entry: ContentPlacement
  /** It is shown on the page that the stage shows. */
  isHere: boolean
}

function ManagedContentRow({
  workspace,
  draft,
  view,
  layout,
  entry,
  isHere,
}: ManagedContentRowProps) {
  const { label, link, linkText } = CONTENT_SOURCES[entry.source]
  const { slug = 'home', title = '' } = view.page ?? {}
  // The place in the full layout, also when the list is filtered, so the row numbers under the
  // current page may have gaps.
  const index = layout.indexOf(entry)
  // A hidden entry has its page choice disabled, but the button below can bring it back: it goes
  // to the page on the stage, in the middle. A visible entry keeps its placement when moved there.
  const isHidden = entry.placement === 'hidden'

  // All edits of a row pass through here, and since `withLayout` sets the lock with the layout,
  // even a single move locks the arrangement.
  const store = (next: ContentPlacement[]) => {
    view.change({ openAt: { id: `managed-${entry.source}` } })
    workspace.editDraft(withLayout(draft, next))
  }
  // `with` returns a new array, so the order stays and the present layout isn't changed. Changing
  // page or placement may still give the entry new neighbours.
  const place = (changes: Partial<ContentPlacement>) =>
    store(layout.with(index, { ...entry, ...changes }))
  const moveButton = (direction: -1 | 1, text: string) => {
    // The neighbour may be several rows away. With products at 0 and gallery at 4 in the same
    // zone, moving products down swaps the two and leaves 1 to 3 in place. At -1 the button is
    // disabled, so no swap is tried.
    const neighbour = zoneNeighbour(layout, index, direction)
    return (
      <Button
        small
        data-quick
        kind="quiet"
        disabled={neighbour < 0}
        onClick={() => store(swapped(layout, index, neighbour))}
      >
        {text}
      </Button>
    )
  }

  // The fieldset disables the choices and buttons of the row together while the workspace is
  // locked; the link to the managing tab isn't a form control and still works.
  return (
    <fieldset
      className="grid min-w-0 grid-cols-1 gap-2"
      aria-label={label}
      disabled={workspace.locked}
    >
      <div className="vyr-actions">
        <span className="muted dense num">{index + 1}</span>
        <b>{label}</b>
        {isHere && <Chip>当前预览页</Chip>}
        <Link className="dense ml-auto" to={link}>
          {linkText} →
        </Link>
      </div>
      <div className="grid grid-cols-[2fr_3fr] gap-2">
        <Choice
          label="展示页面"
          options={pageOptions(draft.pages)}
          value={entry.page}
          disabled={isHidden}
          onChange={(page) => place({ page })}
        />
        <Choice
          label="展示位置"
          options={PLACEMENTS}
          value={entry.placement}
          onChange={(placement) => isPlacement(placement) && place({ placement })}
        />
      </div>
      <div className="flex flex-wrap justify-end">
        {!isHere && (
          <Button
            small
            className="mr-auto max-w-full"
            onClick={() => place({ page: slug, placement: isHidden ? 'middle' : entry.placement })}
          >
            <span className="truncate">移至「{title}」</span>
          </Button>
        )}
        {moveButton(-1, '同区上移')}
        {moveButton(1, '同区下移')}
      </div>
    </fieldset>
  )
}
