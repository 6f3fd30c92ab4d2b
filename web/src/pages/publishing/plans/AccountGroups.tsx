import { useState } from 'react'
import { Link } from 'react-router'
import type { AccountGroup } from '#bridge/publishing-plans.ts'
import { AccountChoice } from '../../../features/platform-accounts/AccountChoice.tsx'
import { Button } from '../../../ui/controls/Button.tsx'
import { Field, Input } from '../../../ui/controls/Field.tsx'
import { SearchBox } from '../../../ui/controls/SearchBox.tsx'
import { Card } from '../../../ui/layout/Card.tsx'
import { useLocalPaging } from '../../../ui/lists/ListPagination.tsx'
import { Chip } from '../../../ui/status/Chip.tsx'
import { EmptyState } from '../../../ui/status/EmptyState.tsx'
import { Note } from '../../../ui/status/Note.tsx'
import { LocalPager } from '../controls/LocalPager.tsx'
import { memberLabel, versionOf } from './planning.ts'
import { PlanningDialog, type PlanningProps } from './PlanningDialog.tsx'

export function GroupsSection({
  planning: { locked, open, change },
  snapshot: { groups },
}: PlanningProps) {
  const [search, setSearch] = useState('')
  const wanted = search.trim().toLowerCase()
  const shown = groups.filter(({ name, members }) =>
    [name, ...members.map(({ accountName }) => accountName)].some((text) =>
      text.toLowerCase().includes(wanted),
    ),
  )
  const paging = useLocalPaging(shown, wanted)

  return (
    <Card
      title={
        <>
          账号分组 <span className="dense muted num">{`${groups.length}/50`}</span>
        </>
      }
      description="将常用平台账号归为一组，新建发布或周期计划时可一键全选。修改分组不影响已保存周期计划的账号快照。"
      actions={
        <>
          {groups.length > 0 && (
            <SearchBox placeholder="搜索分组名称或账号" value={search} onChange={setSearch} />
          )}
          <Button icon="plus" disabled={locked} onClick={() => open({ kind: 'group' })}>
            新建分组
          </Button>
        </>
      }
    >
      {shown.length === 0 && (
        <EmptyState
          icon="users"
          text={
            groups.length > 0
              ? '没有匹配的账号分组'
              : '还没有分组。先把本机已授权账号按品牌或用途归在一起。'
          }
        />
      )}
      <ul className="vyr-rows is-tall">
        {paging.items.map((group) => (
          <li key={group.id}>
            <div className="grid min-w-0 grow gap-1.5">
              <p className="wrap-anywhere">
                <b>{group.name}</b>{' '}
                <span className="cap muted">{`${group.members.length} 个账号`}</span>
              </p>
              <div className="flex flex-wrap gap-1.5">
                {group.members.map((member) => (
                  <Chip key={member.id}>{memberLabel(member)}</Chip>
                ))}
              </div>
            </div>
            <div className="vyr-row-actions">
              <Button
                small
                kind="quiet"
                disabled={locked}
                onClick={() => open({ kind: 'group', group })}
              >
                编辑分组
              </Button>
              <Button
                small
                kind="danger"
                soft
                disabled={locked}
                onClick={() => change({ action: 'deleteGroup', ...versionOf(group) })}
              >
                删除分组
              </Button>
            </div>
          </li>
        ))}
      </ul>
      <LocalPager paging={paging} label="账号分组分页" unit="个分组" />
    </Card>
  )
}

export function GroupForm({
  planning,
  snapshot: { accounts },
  group,
}: PlanningProps & { group?: AccountGroup }) {
  const [name, setName] = useState(group?.name ?? '')
  const [accountIds, setAccountIds] = useState(group?.members.map(({ id }) => id) ?? [])
  const usable = accountIds.filter((id) => accounts.some((account) => account.id === id))
  return (
    <PlanningDialog
      planning={planning}
      title={group ? '编辑账号分组' : '新建账号分组'}
      request={{ action: 'saveGroup', ...(group && versionOf(group)), name, accountIds }}
      isIncomplete={accountIds.length === 0}
      submitLabel="保存分组"
    >
      <Field label="分组名称">
        <Input
          required
          data-autofocus
          maxLength={80}
          placeholder="例如：主品牌矩阵号"
          value={name}
          onChange={(event) => setName(event.target.value)}
        />
      </Field>
      <AccountChoice
        accounts={accounts}
        selected={accountIds}
        label={({ accountName }) => accountName}
        onChange={setAccountIds}
      />
      {accounts.length === 0 && (
        <Note>
          本机暂无有效授权账号。<Link to="/platform-accounts">前往账号授权</Link>
        </Note>
      )}
      {usable.length < accountIds.length && (
        <Note tone="warning">
          <div className="vyr-publish-line">
            <p role="alert">原分组包含失效账号。</p>
            <Button small onClick={() => setAccountIds(usable)}>
              从本分组移除失效账号
            </Button>
          </div>
        </Note>
      )}
    </PlanningDialog>
  )
}
