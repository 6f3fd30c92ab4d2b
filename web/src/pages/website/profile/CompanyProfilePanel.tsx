import { lazy, Suspense } from 'react'
import { CreditPriceNotice } from '../../../features/prices/CreditPriceNotice.tsx'
import { Button } from '../../../ui/controls/Button.tsx'
import { Card } from '../../../ui/layout/Card.tsx'
import { InlineMessage } from '../../../ui/status/InlineMessage.tsx'
import { Note } from '../../../ui/status/Note.tsx'
import { OvertakenNote } from '../shell/OvertakenNote.tsx'
import { useCompanyProfile } from './use-company-profile.ts'

const WebsiteProfileEditor = lazy(() => import('./WebsiteProfileEditor.tsx'))

interface CompanyProfilePanelProps {
  tick: number
  disabled: boolean
  onChanged: () => void
}

export function CompanyProfilePanel({ tick, disabled, onChanged }: CompanyProfilePanelProps) {
  const profile = useCompanyProfile(tick, onChanged)
  const { editing, recovering, running } = profile
  const { edit } = profile
  const occupied = running !== undefined || recovering
  // Who is writing can go on and save while the profile is read again, or can't be.
  const held = disabled || occupied || edit.showsNewer
  const locked = held || profile.unavailable || edit.isOvertaken

  return (
    <Card
      padded
      data-website-profile
      title="企业简介"
      description="编辑企业简介的标题、段落、列表和对齐方式，保存后加入统一预览，发布后更新官网"
      actions={
        !editing && (
          <Button icon="pencil" disabled={locked} onClick={profile.startEditing}>
            编辑
          </Button>
        )
      }
    >
      <div className="grid grid-cols-1 gap-3">
        <CreditPriceNotice className="cap" />
        {profile.message.text !== profile.loadError && <InlineMessage {...profile.message} />}
        <InlineMessage ok={false} text={profile.loadError} onReadAgain={profile.readAgain} />
        <OvertakenNote edit={edit} disabled={occupied} />
        {running === 'generate' && <Note role="status">AI生成企业简介中...</Note>}
        {recovering && (
          <Note tone="warning" role="status">
            正在恢复原生成请求，请勿重复生成。
            <Button small className="ml-2" onClick={profile.askAgain}>
              恢复结果
            </Button>
          </Note>
        )}
        <Suspense fallback={<p className="muted py-16 text-center">加载编辑器…</p>}>
          <WebsiteProfileEditor
            value={profile.content}
            disabled={!editing || held}
            onChange={profile.setContent}
          />
        </Suspense>
        {editing && (
          <div className="vyr-actions justify-end">
            <Button kind="quiet" disabled={occupied} onClick={() => void profile.cancel()}>
              取消
            </Button>
            <Button
              icon="sparkles"
              busy={running === 'generate'}
              disabled={locked}
              onClick={() => void profile.generate()}
            >
              {running === 'generate' ? 'AI生成中...' : `AI生成企业简介（${profile.cost}算力）`}
            </Button>
            <Button
              soft
              kind="primary"
              busy={running === 'save'}
              disabled={held || edit.isOvertaken}
              onClick={() => void profile.save()}
            >
              {running === 'save' ? '保存中...' : '保存企业简介'}
            </Button>
          </div>
        )}
      </div>
      {profile.dialog}
    </Card>
  )
}
