import { PublishAssistantPanel } from '../../../features/assistant/PublishAssistantPanel.tsx'
import { Button } from '../../../ui/controls/Button.tsx'
import { PageHeader } from '../../../ui/layout/PageHeader.tsx'
import { Note } from '../../../ui/status/Note.tsx'
import type { CardContext } from '../record-card/PublicationRecordCard.tsx'
import { RecordsView } from '../records/RecordsView.tsx'
import { PublishCalendar } from '../schedule/PublishCalendar.tsx'
import { ScheduledView } from '../schedule/ScheduledView.tsx'
import { CATEGORY_HEADINGS, type Category } from './categories.ts'
import { MediaTabs } from './MediaTabs.tsx'
import { useCommands } from './use-commands.ts'
import { useWorkspace } from './use-workspace.ts'
import { WorkspaceDialogs } from './WorkspaceDialogs.tsx'
import { WorkspaceNotices } from './WorkspaceNotices.tsx'

export function PublishingWorkspace({ category }: { category: Category }) {
  const workspace = useWorkspace(category)
  const commands = useCommands(workspace)
  const { listing, actions, refresh } = workspace
  const cards: CardContext = {
    accounts: listing.accounts,
    observations: listing.observations,
    disabled: actions.busy || listing.locked,
    commands,
  }

  return (
    <div className="contents" data-testid="publishing-page">
      <PageHeader
        {...CATEGORY_HEADINGS[category]}
        actions={
          <Button
            icon="refresh-cw"
            busy={listing.loading}
            data-testid="publish-refresh"
            onClick={refresh}
          >
            同步
          </Button>
        }
      />
      <WorkspaceNotices workspace={workspace} commands={commands} />
      <PublishAssistantPanel />
      {workspace.notice && (
        <Note tone="success" role="status">
          {workspace.notice}
        </Note>
      )}
      {category === 'queue' && <MediaTabs workspace={workspace} commands={commands} />}
      {category === 'scheduled' && <ScheduledView listing={listing} cards={cards} />}
      {category === 'calendar' && (
        <PublishCalendar
          days={workspace.week}
          listing={listing}
          onMove={workspace.moveWeek}
          onReschedule={(task) => commands.open({ kind: 'reschedule', task })}
        />
      )}
      {category === 'records' && <RecordsView workspace={workspace} cards={cards} />}
      <WorkspaceDialogs workspace={workspace} />
    </div>
  )
}
