/*
 * Lists the modules of the page on show, and turns edits and moves into a new draft. Which modules
 * are open, and which knowledge text is compared, is kept in the shared view by position on the
 * page, while the content lives in the draft. An edit in the fields comes back as partial changes,
 * is patched into the section, and goes through one storing step that updates the view and then
 * the draft. The text cache is created here, above the modules, so closing a module or changing
 * page doesn't lose what was read.
 */
import type { Ref } from 'react'
import { Button } from '../../../../ui/controls/Button.tsx'
import { Chip } from '../../../../ui/status/Chip.tsx'
import { SECTION_KIND_LABELS } from '../model/catalogue.ts'
import { movedSections, patched, sectionTitle, withSections } from '../model/design.ts'
import type { DesignPage, DesignSection } from '../model/design.ts'
import { usesMissingImage } from '../model/image-references.ts'
import { staleKnowledge } from '../model/knowledge-freshness.ts'
import {
  KnowledgeComparison,
  useKnowledgeTexts,
  type KnowledgeTexts,
} from './KnowledgeComparison.tsx'
import { PanelFold, type DraftPanelProps } from './PanelFold.tsx'
import { SectionFields } from './SectionFields.tsx'

/** The texts and images of the current page's modules. */
export function ModuleEditor({
  ref,
  ...props
}: DraftPanelProps & { ref: Ref<HTMLDetailsElement> }) {
  const { page, change } = props.view
  const texts = useKnowledgeTexts()
  // Positions stand in for ids, and without a page the list is empty, which also hides the buttons
  // that open and close everything.
  const positions = [...(page?.sections.keys() ?? [])]

  return (
    <PanelFold
      ref={ref}
      title="编辑当前页面 AI 模块文案与配图"
      badge={`${page?.title ?? ''} · ${positions.length} 个模块`}
    >
      <div className="grid gap-2">
        <p className="soft cap">
          点击模块标题展开编辑；改文案、自定义首屏按钮、换相册图或调整上下顺序均免费保存。
        </p>
        {positions.length > 0 && (
          <div className="vyr-actions">
            <Button small onClick={() => change({ openModules: positions })}>
              展开全部
            </Button>
            <Button small onClick={() => change({ openModules: [] })}>
              收起全部
            </Button>
          </div>
        )}
      </div>
      {page &&
        positions.map((index) => (
          <DesignSectionEditor
            key={`${page.slug}:${index}`}
            {...props}
            page={page}
            index={index}
            texts={texts}
          />
        ))}
    </PanelFold>
  )
}

interface DesignSectionEditorProps extends DraftPanelProps {
  page: DesignPage
  index: number
  texts: KnowledgeTexts
}

function DesignSectionEditor({
  workspace,
  draft,
  view,
  page,
  index,
  texts,
}: DesignSectionEditorProps) {
  // The assertion holds because the index was taken from the keys of this same page's sections.
  const section = page.sections[index]!
  // One comparison exists for the whole page. A module passes its id on only if the index is its
  // own, so opening a text in one module closes that in another.
  const { openModules, compared } = view
  const missing = usesMissingImage(section, workspace.reply)
  const stale = staleKnowledge(section, workspace.reply)
  // A missing image overrides the list: such a module stays open whatever the title button does,
  // until the image is replaced or cleared.
  const open = missing || openModules.includes(index)
  const kind = SECTION_KIND_LABELS.get(section.kind) ?? section.kind
  const entries = section.items?.length ?? 0
  // Leaving out this position first means that adding it back can't list it twice.
  const others = openModules.filter((position) => position !== index)

  // Takes the new section list and, apart from it, the module that the preview should open at. Its
  // title, body and the title and text of its items are passed as one flat list: a module with two
  // items gives 2 + 4 = 6 texts. They have to be the edited values, since the next rendering will
  // contain those.
  const store = (sections: DesignSection[], { title, body, items = [] }: DesignSection) => {
    const openAt = { texts: [title, body, ...items.flatMap((item) => [item.title, item.text])] }
    // A module that was only held open by its missing image mustn't close under the user's hands.
    view.change({ openAt, openModules: missing ? [...others, index] : openModules })
    workspace.editDraft(withSections(draft, page, sections))
  }
  // Copies the array with one place replaced, so the draft that is being rendered is never changed
  // in place.
  const edit = (changes: Partial<DesignSection>) => {
    const edited = patched(section, changes)
    store(page.sections.with(index, edited), edited)
  }
  // The move is worked out while rendering, so a direction that has no result disables its button.
  // The moved section itself is unchanged and is stored as the place to open at.
  const moveButton = (direction: -1 | 1, text: string) => {
    const moved = movedSections(page, index, direction)
    return (
      <Button
        small
        data-quick
        kind="quiet"
        disabled={workspace.locked || !moved}
        onClick={() => moved && store(moved, section)}
      >
        {text}
      </Button>
    )
  }

  return (
    <div className="grid grid-cols-1 gap-3">
      <div className="flex items-center">
        <button
          type="button"
          className="grid min-w-0 flex-1 grid-cols-1 text-left"
          data-module={index}
          aria-expanded={open}
          onClick={() => view.change({ openModules: open ? others : [...others, index] })}
        >
          <span className="muted cap flex flex-wrap items-center gap-x-2">
            <span className="num">{index + 1}</span>
            {entries > 0 ? `${kind} · ${entries} 项` : kind}
            {missing && <Chip tone="danger">待清理失效配图</Chip>}
            {!missing && stale.length > 0 && <Chip tone="warning">知识已更新</Chip>}
          </span>
          <b className="truncate">{sectionTitle(section, index)}</b>
        </button>
        {moveButton(-1, '上移')}
        {moveButton(1, '下移')}
      </div>
      {open && stale.length > 0 && (
        <KnowledgeComparison
          entries={stale}
          texts={texts}
          openId={compared?.index === index ? compared.id : undefined}
          onOpen={(id) => view.change({ compared: id === undefined ? undefined : { index, id } })}
        />
      )}
      {open && (
        <SectionFields
          workspace={workspace}
          pages={draft.pages}
          section={section}
          onChange={edit}
        />
      )}
    </div>
  )
}
