import { RichTextEditor } from '../../../ui/rich-text/RichTextEditor.tsx'

interface WebsiteProfileEditorProps {
  value: string
  disabled: boolean
  onChange: (html: string) => void
}

/** A module of its own, so that the editor is loaded only with the profile's tab. */
export default function WebsiteProfileEditor(props: WebsiteProfileEditorProps) {
  return (
    <RichTextEditor
      {...props}
      placeholder="请输入企业简介内容..."
      ariaLabel="企业简介内容"
      toolbarLabel="企业简介格式"
    />
  )
}
