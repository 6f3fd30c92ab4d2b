import { Link } from 'react-router'
import { PublishAssistantPanel } from '../../../features/assistant/PublishAssistantPanel.tsx'
import { Card } from '../../../ui/layout/Card.tsx'
import { PageHeader } from '../../../ui/layout/PageHeader.tsx'
import { ListSkeleton } from '../../../ui/lists/ListSkeleton.tsx'
import { EmptyState } from '../../../ui/status/EmptyState.tsx'
import { InlineMessage } from '../../../ui/status/InlineMessage.tsx'
import { Note } from '../../../ui/status/Note.tsx'
import { GroupForm, GroupsSection } from './AccountGroups.tsx'
import { FailureReviewForm, PlanForm, PlanRescheduleForm } from './PlanForms.tsx'
import { supportsPlanning } from './planning.ts'
import { PlansSection } from './PlansSection.tsx'
import { usePlanning } from './use-planning.ts'

/** Groups and plans live on this computer. The page makes no task: the host does, for an enabled plan. */
export function PublishingPlansPage() {
  return (
    <>
      <PageHeader
        title="账号分组与周期发布"
        description="从已确认的文章库持续选择新稿，按本机发布助手的模式自动安排执行。"
        actions={
          <>
            <Link className="vyr-btn-secondary" to="/publishing/calendar">
              排期日历
            </Link>
            <Link className="vyr-btn-secondary" to="/publishing">
              文章发布
            </Link>
          </>
        }
      />
      {supportsPlanning() ? (
        <LocalPlanning />
      ) : (
        <Card role="status">
          <EmptyState icon="monitor" text="请使用最新版桌面客户端管理本机账号分组和周期计划。">
            <Link to="/publishing">返回文章发布</Link>
          </EmptyState>
        </Card>
      )}
    </>
  )
}

function LocalPlanning() {
  const planning = usePlanning()
  const { snapshot, loadError, form } = planning
  return (
    <>
      <PublishAssistantPanel />
      <Note>
        计划保存在当前电脑与登录账号下，需要客户端在线并开启上方<b>发布助手</b>。可在
        <Link to="/publishing/calendar">排期日历</Link>
        查看预计选稿时点和已排期文章；新建计划默认保存为暂停态，核对无误后再启用。文章库耗尽时安静等待新稿，不会自动生文或消耗生文额度。
      </Note>
      <InlineMessage ok={false} text={loadError} />
      {!form && <InlineMessage {...planning.message} onDismiss={planning.dismiss} />}
      {!snapshot && !loadError && (
        <Card>
          <ListSkeleton label="正在读取本机分组与计划…" />
        </Card>
      )}
      {snapshot && (
        <>
          <GroupsSection planning={planning} snapshot={snapshot} />
          <PlansSection planning={planning} snapshot={snapshot} />
          {form?.kind === 'group' && (
            <GroupForm planning={planning} snapshot={snapshot} group={form.group} />
          )}
          {form?.kind === 'plan' && (
            <PlanForm planning={planning} snapshot={snapshot} plan={form.plan} />
          )}
          {form?.kind === 'reschedule' && (
            <PlanRescheduleForm planning={planning} plan={form.plan} />
          )}
          {form?.kind === 'review' && <FailureReviewForm planning={planning} plan={form.plan} />}
        </>
      )}
    </>
  )
}
