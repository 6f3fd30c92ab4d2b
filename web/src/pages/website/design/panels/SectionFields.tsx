/*
 * Draws the form for one module: title, text, image and items, and for the opening module also its
 * main button. It holds no state of its own; each input shows the value from the draft and reports
 * a partial change, which the parent patches into the section. Item edits are folded into a change
 * of the whole item list first, so the parent deals with a single kind of change. The fieldset
 * disables the native controls inside it while the workspace is locked.
 */
import { Link } from 'react-router'
import { Button } from '../../../../ui/controls/Button.tsx'
import { Field, Input, TextArea } from '../../../../ui/controls/Field.tsx'
import { Note } from '../../../../ui/status/Note.tsx'
import { Choice } from '../choice-controls.tsx'
import { patched, type DesignItem, type DesignPage, type DesignSection } from '../model/design.ts'
import { designImageChoices, type ImageChoice } from '../model/image-references.ts'
import type { DesignWorkspace } from '../use-design-workspace.ts'

interface SectionFieldsProps {
  workspace: DesignWorkspace
  pages: DesignPage[]
  section: DesignSection
  onChange: (changes: Partial<DesignSection>) => void
}

export function SectionFields({ workspace, pages, section, onChange }: SectionFieldsProps) {
  // A section may have no item list at all; it is then treated as an empty one.
  const items = section.items ?? []
  // Computed once from the whole section and shared by the module's picker and those of its items,
  // so all of them offer the same images.
  const images = { workspace, choices: designImageChoices(workspace.reply, section) }

  return (
    <fieldset className="grid min-w-0 grid-cols-1 gap-3" disabled={workspace.locked}>
      {section.kind === 'contact' && (
        <Note>
          <b className="block">联系方式来源说明</b>
          电话、微信/二维码、官方网站、联系地址与品牌 Logo
          自动关联「品牌与联系方式」；在那里修改保存后将自动 0 算力同步更新线上官网。
          <Link to="/brand-profile">修改品牌与联系方式</Link>
        </Note>
      )}
      <Field label="标题">
        <Input
          maxLength={120}
          value={section.title}
          onChange={(event) => onChange({ title: event.target.value })}
        />
      </Field>
      <Field label="说明">
        <TextArea
          rows={3}
          maxLength={1800}
          value={section.body}
          onChange={(event) => onChange({ body: event.target.value })}
        />
      </Field>
      {section.kind === 'hero' && (
        <MainButtonFields pages={pages} section={section} onChange={onChange} />
      )}
      <ImageReferencePicker
        {...images}
        owner="模块"
        imageId={section.imageId}
        onChange={(imageId) => onChange({ imageId })}
      />
      {[...items.entries()].map(([position, item]) => {
        // Wraps an item's change into one of the section. Editing the text of position 1 among
        // three items reports a new list in which 0 and 2 are the same objects and 1 is patched.
        const edit = (changes: Partial<DesignItem>) =>
          onChange({ items: items.with(position, patched(item, changes)) })
        // The position serves as key because title and text change with each keystroke; a key made
        // from them would recreate the input and lose the focus.
        return (
          <div key={position} className="grid grid-cols-1 gap-2 border-l-2 border-line pl-3">
            <Field label="条目标题">
              <Input
                maxLength={120}
                value={item.title}
                onChange={(event) => edit({ title: event.target.value })}
              />
            </Field>
            <Field label="条目说明">
              <TextArea
                rows={2}
                maxLength={900}
                value={item.text}
                onChange={(event) => edit({ text: event.target.value })}
              />
            </Field>
            <ImageReferencePicker
              {...images}
              owner="条目"
              imageId={item.imageId}
              onChange={(imageId) => edit({ imageId })}
            />
          </div>
        )
      })}
    </fieldset>
  )
}

/**
 * An empty label or target is stored as undefined, which stands for the default, while the
 * controls need '' to show it. For the target there are three cases: undefined jumps to the
 * contact section, 'none' hides the button, and other values are the slug of a page in the draft.
 */
function MainButtonFields({ pages, section, onChange }: Omit<SectionFieldsProps, 'workspace'>) {
  return (
    <div className="grid grid-cols-1 gap-2 rounded-lg bg-inset p-3">
      <p className="soft cap">首屏主按钮设置（选填 · 0 算力即时生效）</p>
      <Field label="主按钮文字">
        <Input
          small
          maxLength={40}
          placeholder="默认：了解服务与联系"
          value={section.ctaLabel ?? ''}
          onChange={(event) => onChange({ ctaLabel: event.target.value || undefined })}
        />
      </Field>
      <Choice
        label="点击跳转目标"
        name="首屏主按钮跳转目标"
        options={[
          { value: '', label: '默认：自动跳转至联系我们 (#contact)' },
          { value: 'none', label: '隐藏首屏按钮' },
          ...pages.map(({ slug, title }) => ({ value: slug, label: `跳转至：${title}` })),
        ]}
        value={section.ctaTarget ?? ''}
        onChange={(target) => onChange({ ctaTarget: target || undefined })}
      />
    </div>
  )
}

interface ImageReferencePickerProps {
  workspace: DesignWorkspace
  choices: ImageChoice[]
  /**
   * Affects the wording alone: the name of the choice and the text of the remove button.
   */
  owner: '模块' | '条目'
  imageId: string | undefined
  /**
   * Receives undefined when the image is removed, never an empty string.
   */
  onChange: (imageId: string | undefined) => void
}

function ImageReferencePicker({
  workspace,
  choices,
  owner,
  imageId,
  onChange,
}: ImageReferencePickerProps) {
  const isOffered = (id: string) => choices.some((choice) => choice.id === id)
  // The entry without an image comes first and is present even if there are no choices. If it is
  // the sole option, the control is disabled, as there is nothing to switch to.
  const options = [
    { value: '', label: '无图片（仅文字）' },
    ...choices.map(({ id, label }) => ({
      value: id,
      label: id === imageId ? `${label} · 当前` : label,
    })),
  ]
  // A referenced image that is no longer offered gets an entry of its own; without it the control
  // would hold a value that none of its options has.
  if (imageId && !isOffered(imageId)) {
    options.push({ value: imageId, label: '已从相册移除（仍可预览草稿；发布前请更换或清空）' })
  }

  // The extra entry for a removed image can be shown but not chosen: its id isn't offered, so it
  // is refused before the draft is touched. An empty id skips that check, which is how the remove
  // button gets through, and is stored as undefined.
  const choose = (id: string) => {
    if (id && !isOffered(id)) return workspace.fail('只能改用当前相册中的图片或本次生成候选图')
    onChange(id || undefined)
    workspace.fail('')
    workspace.notify(
      id
        ? '已更换草稿中的图片引用。保存草稿后生效，不另收生成算力。'
        : '已移除草稿中的图片引用。保存草稿后生效，相册图片和线上官网保持不变。',
    )
  }

  return (
    <div className="grid grid-cols-[minmax(0,1fr)_auto] items-end gap-1">
      <Choice
        label="图片"
        name={`${owner}图片`}
        options={options}
        value={imageId ?? ''}
        disabled={options.length === 1}
        onChange={choose}
      />
      {imageId && (
        <Button small kind="quiet" onClick={() => choose('')}>
          {owner === '模块' ? '移除模块图片' : '移除条目图片'}
        </Button>
      )}
    </div>
  )
}
