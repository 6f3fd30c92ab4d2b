import type { ChainedCommands, Editor } from '@tiptap/core'
import type { IconName } from '../Icon.tsx'

export interface RichTextTool {
  label: string
  icon: IconName
  /** Continues a chain that has given the focus back to the text. */
  apply: (chain: ChainedCommands) => ChainedCommands
  /** Only a tool that can be on has it. */
  isOn?: (editor: Editor) => boolean
  isAvailable?: (editor: Editor) => boolean
}

/** What the toolbar offers behind the choice of the block; a line parts the groups. */
export const FORMAT_TOOLS: readonly (readonly RichTextTool[])[] = [
  [
    {
      label: '加粗',
      icon: 'bold',
      apply: (chain) => chain.toggleBold(),
      isOn: (editor) => editor.isActive('bold'),
    },
    {
      label: '斜体',
      icon: 'italic',
      apply: (chain) => chain.toggleItalic(),
      isOn: (editor) => editor.isActive('italic'),
    },
    {
      label: '下划线',
      icon: 'underline',
      apply: (chain) => chain.toggleUnderline(),
      isOn: (editor) => editor.isActive('underline'),
    },
    {
      label: '删除线',
      icon: 'strikethrough',
      apply: (chain) => chain.toggleStrike(),
      isOn: (editor) => editor.isActive('strike'),
    },
  ],
  [
    {
      label: '无序列表',
      icon: 'list',
      apply: (chain) => chain.toggleBulletList(),
      isOn: (editor) => editor.isActive('bulletList'),
    },
    {
      label: '有序列表',
      icon: 'list-ordered',
      apply: (chain) => chain.toggleOrderedList(),
      isOn: (editor) => editor.isActive('orderedList'),
    },
    {
      label: '引用',
      icon: 'quote',
      apply: (chain) => chain.toggleBlockquote(),
      isOn: (editor) => editor.isActive('blockquote'),
    },
  ],
  [alignment('左对齐', 'left'), alignment('居中对齐', 'center'), alignment('右对齐', 'right')],
]

export const EDIT_TOOLS: readonly RichTextTool[] = [
  {
    label: '清除格式',
    icon: 'remove-formatting',
    apply: (chain) => chain.unsetAllMarks().clearNodes().unsetTextAlign(),
  },
  {
    label: '撤销',
    icon: 'undo-2',
    apply: (chain) => chain.undo(),
    isAvailable: (editor) => editor.can().undo(),
  },
  {
    label: '重做',
    icon: 'redo-2',
    apply: (chain) => chain.redo(),
    isAvailable: (editor) => editor.can().redo(),
  },
]

function alignment(label: string, side: 'left' | 'center' | 'right'): RichTextTool {
  return {
    label,
    icon: `align-${side}`,
    apply: (chain) => chain.setTextAlign(side),
    isOn: (editor) => editor.isActive({ textAlign: side }),
  }
}
