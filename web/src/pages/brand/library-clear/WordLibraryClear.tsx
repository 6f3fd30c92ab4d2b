import { useState } from 'react'
import { Link } from 'react-router'
import type {
  WordLibraryClearPreview,
  WordLibraryClearReceipt,
} from '../../../contracts/brand/word-library.ts'
import { WORD_LIBRARY_SCOPES, type WordLibraryScope } from '../../../domain/brand-data.ts'
import { getSessionUser } from '../../../session/session-store.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { Field, Input, Select } from '../../../ui/controls/Field.tsx'
import { ModalDialog } from '../../../ui/dialogs/ModalDialog.tsx'
import type { Touched } from '../../../ui/hooks/use-action.ts'
import { Fact, Facts } from '../../../ui/layout/Facts.tsx'
import { InlineMessage } from '../../../ui/status/InlineMessage.tsx'
import { Note } from '../../../ui/status/Note.tsx'
import { sumOf, useLibraryClear } from './use-library-clear.ts'

const WORD_LIBRARY_SCOPE_LABELS: Record<WordLibraryScope, string> = {
  keywords: '行业关键词及其提问词',
  questions: '全部提问词',
  prefixes: '全部前置修饰词',
  suffixes: '全部后缀词',
  all: '四类词库全部清空',
}

interface WordLibraryClearProps {
  initialScope: WordLibraryScope
  disabled?: boolean
  /** What the page shows of the library. */
  lists: readonly Touched[]
  onCleared?: () => void
}

/** The button that empties a word library for good, with its dialog. */
export function WordLibraryClear({
  initialScope,
  disabled,
  lists,
  onCleared = () => {},
}: WordLibraryClearProps) {
  const [open, setOpen] = useState(false)
  const clear = useLibraryClear(initialScope, lists, onCleared)
  if (getSessionUser()?.role !== 'user') return null
  const { busy, isPending, receipt } = clear
  const close = () => setOpen(false)

  return (
    <>
      <Button
        kind="danger"
        soft
        disabled={disabled || busy}
        onClick={() => {
          setOpen(true)
          if (!isPending) clear.look(initialScope)
        }}
      >
        清空词库{isPending && '（待核对）'}
      </Button>
      {open && (
        <ModalDialog title={receipt ? '词库清空完成' : '清空词库'} busy={busy} onClose={close}>
          <div className="grid gap-3">
            {receipt ? <Receipt receipt={receipt} /> : <ClearForm clear={clear} />}
            <InlineMessage {...clear.message} />
          </div>
          <div className="vyr-feedback-actions">
            <Button disabled={busy} onClick={close}>
              {receipt ? '完成' : '关闭'}
            </Button>
            {!receipt && !isPending && !busy && (
              <Button onClick={() => clear.look(clear.scope)}>重新预览</Button>
            )}
            {!receipt && (
              <Button kind="danger" disabled={busy || !clear.mayConfirm} onClick={clear.confirm}>
                {isPending ? '核对原清空操作' : '确认清空'}
              </Button>
            )}
          </div>
        </ModalDialog>
      )}
    </>
  )
}

function ClearForm({ clear }: { clear: ReturnType<typeof useLibraryClear> }) {
  const { busy, isPending, preview } = clear
  return (
    <>
      <p className="soft">
        清空范围为当前账号的完整词库，不受页面搜索、筛选或分页限制。操作不消耗算力。
      </p>
      <Field label="清空范围">
        <Select
          value={clear.scope}
          disabled={busy || isPending}
          onChange={(event) => clear.look(event.target.value as WordLibraryScope)}
        >
          {WORD_LIBRARY_SCOPES.map((scope) => (
            <option key={scope} value={scope}>
              {WORD_LIBRARY_SCOPE_LABELS[scope]}
            </option>
          ))}
        </Select>
      </Field>
      {busy && <p role="status">正在处理，请稍候…</p>}
      {isPending && !busy && (
        <Note tone="warning">上次操作结果待核对。将核对同一个清空请求，保留其后新增的词条。</Note>
      )}
      {preview && <Preview preview={preview} />}
      {clear.isReady && (
        <Field label="输入“清空”确认">
          <Input
            aria-label="输入清空确认"
            autoComplete="off"
            disabled={busy}
            value={clear.typed}
            onChange={(event) => clear.setTyped(event.target.value)}
          />
        </Field>
      )}
    </>
  )
}

function Preview({ preview }: { preview: WordLibraryClearPreview }) {
  const { counts, affectedArticles, affectedTemplates, blockers } = preview
  return (
    <>
      <Facts across>
        <Fact label="行业关键词">{counts.keywords} 条</Fact>
        <Fact label="提问词">{counts.questions} 条</Fact>
        <Fact label="前置修饰词">{counts.prefixes} 条</Fact>
        <Fact label="后缀词">{counts.suffixes} 条</Fact>
      </Facts>
      <p className="soft dense">
        {`保留 ${affectedArticles} 篇相关文章和 ${affectedTemplates} 个指令的内容；受影响的旧指令需重新选词才能生文。知识库、素材、余额和发布记录不变。`}
      </p>
      {blockers.map(({ kind, count, message, href }) => (
        <Note key={kind} tone="warning" role="alert">
          {count} 项：{message} <Link to={href}>前往处理</Link>
        </Note>
      ))}
      {sumOf(counts) === 0 && <Note>所选词库已为空，无需清理。</Note>}
    </>
  )
}

function Receipt({ receipt }: { receipt: WordLibraryClearReceipt }) {
  return (
    <>
      <InlineMessage ok text={`本次已清理 ${sumOf(receipt.deleted)} 条词条。`} />
      <p className="soft">历史文章、指令内容、知识库、素材及余额均保留。</p>
      {receipt.affectedTemplates > 0 && (
        <Note tone="warning">
          {receipt.affectedTemplates} 个旧指令需要重新选择提问词。
          <Link to="/command">前往编辑指令</Link>
        </Note>
      )}
    </>
  )
}
