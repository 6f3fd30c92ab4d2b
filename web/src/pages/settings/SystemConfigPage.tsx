import { CommandMetaPromptEditor } from '../../features/meta-prompt/CommandMetaPromptEditor.tsx'
import { Card } from '../../ui/layout/Card.tsx'
import { PageHeader } from '../../ui/layout/PageHeader.tsx'

export function SystemConfigPage() {
  return (
    <>
      <PageHeader title="平台默认元提示词" description="配置生成生文指令时使用的默认写作要求。" />
      <Card padded className="max-w-190">
        <CommandMetaPromptEditor scope="platform" />
      </Card>
    </>
  )
}
