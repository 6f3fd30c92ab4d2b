import { useRef, useState } from 'react'
import { ConsoleApi } from '../../../api/index.ts'
import type { CommandTemplate } from '../../../contracts/content/command-template.ts'
import { localTime } from '../../../domain/time/local-time.ts'
import { dotted } from '../../../domain/text/phrases.ts'
import { classNames } from '../../../ui/class-names.ts'
import { Button, IconButton } from '../../../ui/controls/Button.tsx'
import { SearchBox } from '../../../ui/controls/SearchBox.tsx'
import { Card } from '../../../ui/layout/Card.tsx'
import { PagerBar } from '../../../ui/lists/ListPagination.tsx'
import { ListSkeleton } from '../../../ui/lists/ListSkeleton.tsx'
import { useFilteredPaging } from '../../../ui/lists/use-filtered-paging.ts'
import { Chip } from '../../../ui/status/Chip.tsx'
import { EmptyState } from '../../../ui/status/EmptyState.tsx'
import { InlineMessage } from '../../../ui/status/InlineMessage.tsx'
import { LoadFailure } from '../../../ui/status/LoadFailure.tsx'
import { Note } from '../../../ui/status/Note.tsx'
import { directionLabel, draftFromTemplate } from './command-draft.ts'
import { COMMAND_FAILURE, type CommandWorkspace } from './use-command-workspace.ts'

const UNNAMED = '未命名指令'

export function CommandList({ workspace }: { workspace: CommandWorkspace }) {
  const { list, action } = workspace
  const commands = list.data ?? []
  const shown = useFilteredPaging(commands, ({ name, brandName, direction }) => [
    name || UNNAMED,
    brandName,
    directionLabel(direction),
  ])
  const top = useRef<HTMLElement>(null)
  const [expanded, setExpanded] = useState('')
  const collapsing =
    <Value,>(change: (value: Value) => void) =>
    (value: Value) => {
      setExpanded('')
      change(value)
    }

  const edit = ({ id }: CommandTemplate) =>
    void action.look(COMMAND_FAILURE, async (step) => {
      if (workspace.latest().operation) return
      workspace.replace(draftFromTemplate(await step(() => ConsoleApi.getTemplate(id))))
    })
  const remove = ({ id, name }: CommandTemplate) =>
    void action.run(COMMAND_FAILURE, async (step) => {
      const question = {
        title: '删除写作指令',
        message: `确定删除指令“${name}”？已生成的文章会保留。`,
        confirmLabel: '确认删除',
        danger: true,
      }
      if (!(await step(() => workspace.confirm(question)))) return
      await step(() => ConsoleApi.deleteTemplate(id))
      workspace.reload()
    })

  if (list.error) {
    return (
      <Card>
        <LoadFailure text={list.error} onRetry={workspace.reload} />
      </Card>
    )
  }
  return (
    <>
      <InlineMessage {...action.message} />
      <Card ref={top}>
        {list.loading && <ListSkeleton label="正在加载生文指令" />}
        {list.data?.length === 0 && (
          <EmptyState icon="square-terminal" text="暂无指令模板，点击「新建指令」创建" />
        )}
        {commands.length > 0 && (
          <div className="vyr-card-head">
            <SearchBox
              value={shown.search.value}
              onChange={collapsing(shown.search.onChange)}
              ariaLabel="搜索指令"
              placeholder="搜索指令名称、品牌或方向"
              maxLength={100}
            />
            <span className="muted dense ml-auto">
              {shown.wanted && `找到 ${shown.matching.length} 条 / `}
              {`共 ${commands.length} 条`}
            </span>
          </div>
        )}
        {commands.length > 0 && shown.items.length === 0 && (
          <EmptyState icon="search" text="没有符合搜索条件的指令">
            <Button onClick={() => shown.search.onChange('')}>清除搜索</Button>
          </EmptyState>
        )}
        <ul className="vyr-rows is-tall" aria-label="指令列表">
          {shown.items.map((command) => (
            <CommandRow
              key={command.id}
              command={command}
              expanded={expanded === command.id}
              disabled={action.busy || list.locked}
              onToggle={() => setExpanded(expanded === command.id ? '' : command.id)}
              onEdit={() => edit(command)}
              onDelete={() => remove(command)}
            />
          ))}
        </ul>
        <PagerBar
          {...shown.pager}
          label="指令分页"
          unit="条指令"
          disabled={action.busy}
          onPageSizeChange={collapsing(shown.pager.onPageSizeChange)}
          onPageChange={(page) => {
            setExpanded('')
            shown.pager.onPageChange(page)
            top.current?.scrollIntoView()
          }}
        />
      </Card>
    </>
  )
}

interface CommandRowProps {
  command: CommandTemplate
  expanded: boolean
  disabled: boolean
  onToggle: () => void
  onEdit: () => void
  onDelete: () => void
}

function CommandRow({ command, expanded, disabled, onToggle, onEdit, onDelete }: CommandRowProps) {
  const { needsReview, missingQuestionCount: missing, competitorBrands } = command
  const name = command.name || UNNAMED
  const verb = expanded ? '收起' : '查看'
  const [day] = localTime(command.updatedAt).split(' ')
  const facts = [
    command.brandName || '未填写品牌',
    directionLabel(command.direction),
    `${command.questionIds.length} 个提问词`,
    day && `更新于 ${day}`,
  ]

  return (
    <li className={classNames(needsReview && 'is-attention')}>
      <IconButton
        icon={expanded ? 'chevron-down' : 'chevron-right'}
        label={`${verb}指令「${name}」正文`}
        title={expanded ? '收起指令正文' : '查看指令正文'}
        aria-expanded={expanded}
        onClick={onToggle}
      />
      <div className="min-w-0 flex-1 wrap-anywhere">
        <div className="vyr-actions">
          <b>{name}</b>
          {needsReview && (
            <Chip tone="warning">{missing ? `${missing} 个提问词已清理` : '待补全'}</Chip>
          )}
        </div>
        <p className="cap muted">{dotted(...facts)}</p>
        {expanded && (
          <div className="vyr-evidence mt-3 grid gap-2">
            {needsReview && (
              <Note tone="warning">
                {missing
                  ? `${missing} 个提问词已清理，请编辑指令重新选词`
                  : '此指令尚未完整，请编辑并补全后再用于生文'}
              </Note>
            )}
            <p className="max-h-120 overflow-auto whitespace-pre-line">
              {command.promptText || '暂无指令正文，请编辑后生成'}
            </p>
            <p className="cap muted">
              {competitorBrands.length > 0 && `竞品：${competitorBrands.join('、')} · `}
              {`知识 ${command.knowledgeIds.length} · 相册 ${command.albumCategoryIds.length}`}
            </p>
          </div>
        )}
      </div>
      <div className="vyr-row-actions">
        <Button
          small
          kind="quiet"
          title={`编辑指令「${name}」`}
          disabled={disabled}
          onClick={onEdit}
        >
          编辑
        </Button>
        <Button
          small
          soft
          kind="danger"
          title={`删除指令「${name}」`}
          disabled={disabled}
          onClick={onDelete}
        >
          删除
        </Button>
      </div>
    </li>
  )
}
