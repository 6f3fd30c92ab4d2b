import { useState } from 'react'
import type { DeveloperKeyRecord, KeyKind } from '../../../contracts/settings/developer-keys.ts'
import { Card } from '../../../ui/layout/Card.tsx'
import { Chip } from '../../../ui/status/Chip.tsx'
import { ArticleSyncDocs } from './ArticleSyncDocs.tsx'
import { CreateKeyForm } from './CreateKeyForm.tsx'
import { DeleteKeyConfirm } from './DeleteKeyConfirm.tsx'
import { keyTexts } from './key-texts.ts'
import { KeyList } from './KeyList.tsx'
import { NewKeyBox } from './NewKeyBox.tsx'
import { PendingKeyOperationPanel } from './PendingKeyOperationPanel.tsx'
import { StrayKeys } from './StrayKeys.tsx'
import { useDeveloperKeys } from './use-developer-keys.ts'

interface Deletion {
  record: DeveloperKeyRecord
  revoke: boolean
}

/** The keys of one kind, with which desktop clients work for the signed-in user. */
export function DeveloperKeyPanel({ kind, brandMark }: { kind: KeyKind; brandMark: string }) {
  const handle = useDeveloperKeys(kind)
  const [deletion, setDeletion] = useState<Deletion>()
  const texts = keyTexts(kind, brandMark)
  const { created } = handle.view
  const askToDelete = (record: DeveloperKeyRecord) => setDeletion({ record, revoke: false })
  const closeDeletion = () => setDeletion(undefined)

  const confirm = ({ record, revoke }: Deletion) =>
    handle.write(
      (manager) => (revoke ? manager.revokeCandidate(record.id) : manager.remove(record)),
      closeDeletion,
    )

  return (
    <Card
      title={kind === 'article' ? '文章同步 API 文档' : `${brandMark}监控 API 文档`}
      actions={<Chip>{kind === 'article' ? '仅已确认文章可同步' : '桌面端本机执行'}</Chip>}
    >
      <div className="vyr-card-body grid gap-4 border-b border-line">
        {kind === 'article' ? (
          <ArticleSyncDocs />
        ) : (
          <p className="soft dense">
            桌面端使用此 Key 拉取当前网页用户的 {brandMark}监控任务，本机执行 AI
            引擎查询后把结果回传到网页端。
          </p>
        )}
        <CreateKeyForm kind={kind} defaultName={texts.defaultName} handle={handle} />
        {created && (
          <NewKeyBox
            key={created.id}
            fullKey={created.key}
            texts={texts}
            onClose={handle.hideCreated}
          />
        )}
        <PendingKeyOperationPanel
          handle={handle}
          onRevoke={(record) => setDeletion({ record, revoke: true })}
        />
        <StrayKeys handle={handle} onDelete={askToDelete} />
        {deletion && (
          <DeleteKeyConfirm
            key={`confirm ${deletion.record.id}`}
            {...deletion}
            synced={texts.synced}
            busy={handle.writing}
            onCancel={closeDeletion}
            onConfirm={() => confirm(deletion)}
          />
        )}
      </div>
      <KeyList kind={kind} texts={texts} handle={handle} onDelete={askToDelete} />
    </Card>
  )
}
