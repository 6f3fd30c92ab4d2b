/*
 * Shows the two material pickers of a generation, one for knowledge entries and one for album
 * images. Each reads its mode and chosen ids from the shared choices, offers the modes as pills,
 * and puts the list itself into a fold that stands open while the mode is "selected". Every edit
 * goes back through `change`, so nothing is held here. Ticking an entry in the list also switches
 * the mode to "selected", which in turn opens the fold and puts the chosen count into the heading.
 */
import type { ComponentProps } from 'react'
import { knowledgeCategoryLabel } from '../../../../domain/brand-data.ts'
import { PickList, ToggleAll } from '../../../../ui/lists/PickList.tsx'
import { Pills } from '../choice-controls.tsx'
import type { DesignReply } from '../model/design-reply.ts'
import { categoryName, UNNAMED_IMAGE } from '../model/image-references.ts'
import type { GenerationChoices } from './use-generation-choices.ts'

/**
 * One limit for both pickers: it caps the list and the toggle for all, and at 200 chosen entries
 * it also brings up the warning text.
 */
const DESIGN_PICK_LIMIT = 200

const KNOWLEDGE_SCOPES = [
  { value: 'auto', label: 'AI 按标题目录按需读取（推荐）' },
  { value: 'selected', label: '手动限定范围' },
]

const IMAGE_MODES = [
  { value: 'auto', label: '生成后自动匹配相册（推荐）' },
  { value: 'none', label: '暂不配图' },
  { value: 'selected', label: '手动指定候选图' },
]

interface MaterialProps {
  reply: DesignReply
  choices: GenerationChoices
}

/**
 * The pills change the scope alone and leave the ids in place, so going to "auto" and back finds
 * the earlier picks again. The list's handler sets scope and ids in one change; with the ids
 * alone, a pick made under "auto" would be left out of the order.
 */
export function KnowledgeChoice({ reply: { knowledge }, choices }: MaterialProps) {
  const { knowledgeScope, knowledgeIds, change } = choices
  const byHand = knowledgeScope === 'selected'
  return (
    <div className="grid content-start gap-3">
      <h3>
        {byHand
          ? `知识资料（手动指定 ${knowledgeIds.length} 条）`
          : `知识资料（按标题索引 · 共 ${knowledge.length} 条）`}
      </h3>
      <Pills
        label="知识使用方式"
        options={KNOWLEDGE_SCOPES}
        value={knowledgeScope}
        onChange={(scope) => change({ knowledgeScope: scope })}
      />
      {!byHand && (
        <p className="muted cap">
          先索引全部知识分类与标题，生成时仅按需展开相关正文，不受数量上限限制。
        </p>
      )}
      {knowledge.length === 0 && (
        <p className="muted cap">暂无知识资料，将依据品牌与原菜单内容生成。</p>
      )}
      <FoldedPicks
        title={`查看或手动勾选知识目录（共 ${knowledge.length} 条）`}
        open={byHand}
        limitText={`单次手动指定最多 ${DESIGN_PICK_LIMIT} 条；推荐使用「AI 按标题目录按需读取」覆盖全库。`}
        options={knowledge.map(({ id, title, category }) => {
          // The label of the category is shown, while the search text also holds the raw category
          // value and the title, so an entry can be found by any of the three.
          const detail = knowledgeCategoryLabel(category)
          return { id, label: title, detail, searched: [`${detail} ${category} ${title}`] }
        })}
        selected={knowledgeIds}
        texts={{
          search: '搜索分类或知识标题',
          searchLabel: '搜索官网设计知识',
          noMatch: '没有匹配的知识',
          pager: '知识选择分页',
          unit: '条',
        }}
        onChange={(ids) => change({ knowledgeScope: 'selected', knowledgeIds: ids })}
      />
    </div>
  )
}

/**
 * Works as the knowledge picker does, with heading and hint taken from `imageTexts`. An image
 * without a name gets the shared placeholder as its label, and its category name, which may be
 * empty, stands beside it.
 */
export function ImageChoice({ reply, choices }: MaterialProps) {
  const { imageMode, imageIds, change } = choices
  const { title, hint } = imageTexts(imageMode, reply.images.length, imageIds.length)
  return (
    <div className="grid content-start gap-3">
      <h3>{title}</h3>
      <Pills
        label="配图方式"
        options={IMAGE_MODES}
        value={imageMode}
        onChange={(mode) => change({ imageMode: mode })}
      />
      {hint && <p className="muted cap">{hint}</p>}
      <FoldedPicks
        title={`查看或手动指定候选图片（共 ${reply.images.length} 张）`}
        open={imageMode === 'selected'}
        limitText={`单次手动指定最多 ${DESIGN_PICK_LIMIT} 张；推荐使用「生成后自动匹配相册」覆盖全相册。`}
        options={reply.images.map(({ id, name, categoryId }) => ({
          id,
          label: name || UNNAMED_IMAGE,
          detail: categoryName(reply, categoryId),
        }))}
        selected={imageIds}
        texts={{
          search: '搜索图片名称',
          searchLabel: '搜索官网设计图片',
          noMatch: '没有匹配的图片',
          pager: '图片选择分页',
          unit: '张',
        }}
        onChange={(ids) => change({ imageMode: 'selected', imageIds: ids })}
      />
    </div>
  )
}

/**
 * Picks heading and hint by mode. Whatever is neither "selected" nor "none" is treated as
 * automatic matching, so a new mode needs its own branch ahead of the last return.
 */
function imageTexts(mode: string, inAlbum: number, chosen: number) {
  // The empty hint makes the caller leave out the paragraph, since the fold is open in this mode
  // and carries its own texts.
  if (mode === 'selected') return { title: `官网配图（手动指定 ${chosen} 张）`, hint: '' }
  if (mode === 'none') {
    const hint = '本次生成纯文字排版，后续随时可在草稿编辑器中免费添加相册配图。'
    return { title: '官网配图（仅文字版式）', hint }
  }
  // Automatic matching with an empty album is still allowed; the hint then says that a text layout
  // comes out. With 0 images the heading reads 共 0 张 and the second text is used.
  const hint =
    inAlbum > 0
      ? '生成版式不依赖图片内容、不受 20 张限制；草稿保存时按知识关联相册分类自动配图，生成后可免费更换。'
      : '当前相册暂无图片，将直接生成清爽文字版式，不阻塞建站；后续上传图片可在草稿中免费换图。'
  return { title: `官网配图（自动匹配相册 · 共 ${inAlbum} 张）`, hint }
}

/**
 * Takes over the list's own props, so whatever the list requires is required of both pickers too.
 */
interface FoldedPicksProps extends ComponentProps<typeof PickList> {
  title: string
  open: boolean
  limitText: string
}

/**
 * The three named props are used here and the rest goes to the list unchanged. `limit` and
 * `renderTools` come after the spread, so they win over values from a caller.
 */
function FoldedPicks({ title, open, limitText, ...list }: FoldedPicksProps) {
  const { options, selected, onChange } = list
  // Without options there is nothing to unfold, so the summary disappears as well; this is the
  // case for an empty album or no knowledge.
  if (options.length === 0) return null
  return (
    <details open={open}>
      <summary className="soft dense mb-2">{title}</summary>
      {selected.length >= DESIGN_PICK_LIMIT && <p className="cap mb-2 text-warning">{limitText}</p>}
      <PickList
        {...list}
        limit={DESIGN_PICK_LIMIT}
        renderTools={() => (
          <ToggleAll
            group={options.map(({ id }) => id)}
            selected={selected}
            limit={DESIGN_PICK_LIMIT}
            onChange={onChange}
          />
        )}
      />
    </details>
  )
}
