import type { EnterpriseVideo } from '../../../contracts/media/video.ts'
import { qualificationSummary } from '../../platform-accounts/qualification.ts'
import { Ring } from '../../../ui/controls/Button.tsx'
import { CheckBox } from '../../../ui/controls/CheckBox.tsx'
import { holdEnter } from '../../../ui/controls/hold-enter.ts'
import { Radio } from '../../../ui/controls/Radio.tsx'
import type { Resource } from '../../../ui/hooks/use-resource.ts'
import { LoadFailure } from '../../../ui/status/LoadFailure.tsx'
import { Note } from '../../../ui/status/Note.tsx'
import { MomentFields } from '../../publishing-queue/MomentFields.tsx'
import { WriteDialog } from '../../../ui/dialogs/WriteDialog.tsx'
import type { VideoPublishContext } from '../publish-context.ts'
import { AccountSection } from './AccountSection.tsx'
import { usePublishForm, type PublishForm } from './use-publish-form.ts'
import { VideoSummary } from './VideoSummary.tsx'
import { WorkFields } from './WorkFields.tsx'

interface DouyinVideoPublishDialogProps {
  videos: readonly EnterpriseVideo[]
  context: Resource<VideoPublishContext>
  onClose: () => void
  /** The tasks exist. The opener closes the dialog and shows the text. */
  onPublished: (text: string) => void
}

/** Makes a Douyin task of each video for each chosen account that has none yet. */
export function DouyinVideoPublishDialog({
  videos,
  context,
  onClose,
  onPublished,
}: DouyinVideoPublishDialogProps) {
  const current = context.locked || context.error ? undefined : context.data
  const form = usePublishForm(videos, context, onPublished)
  const { single } = form
  const warning = qualificationSummary(form.chosen)

  return (
    <WriteDialog
      data-douyin-video-dialog
      aria-label="发布抖音短视频"
      aria-labelledby={undefined}
      title={single ? '发布视频到抖音' : `批量发布 ${videos.length} 条视频到抖音`}
      width={680}
      closeLabel="关闭抖音视频发布弹窗"
      action={form.action}
      submit={
        current || form.isOpen
          ? {
              text: submitText(form),
              busyText: '正在提交…',
              run: form.submit,
              button: { disabled: !form.canSubmit, 'data-testid': 'douyin-video-submit' },
            }
          : undefined
      }
      onClose={onClose}
    >
      <VideoSummary videos={videos} />
      {context.error && (
        <LoadFailure text={context.error} retryLabel="重新读取账号" onRetry={context.reload} />
      )}
      {!current && !context.error && (
        <p className="soft py-8 text-center" role="status">
          <Ring /> 正在读取已绑定的抖音创作者账号…
        </p>
      )}
      {current && (
        <fieldset className="grid min-w-0 grid-cols-1 gap-4" disabled={form.isOpen}>
          <AccountSection form={form} context={current} onLeave={onClose} />
          {single && <WorkFields form={form} video={single} album={current.album} />}
          <PublishingChoices form={form} />
          {warning && (
            <Note tone="warning" role="alert">
              {warning}
            </Note>
          )}
        </fieldset>
      )}
    </WriteDialog>
  )
}

function PublishingChoices({ form: { values, change, startsAssistant } }: { form: PublishForm }) {
  const choice = (mode: typeof values.mode) => ({
    name: 'douyin-video-mode',
    checked: values.mode === mode,
    onChange: () => change({ mode }),
  })
  return (
    <div className="grid gap-2 border-t border-line pt-3">
      <div className="flex flex-wrap items-center gap-x-4" role="radiogroup" aria-label="发布时间">
        <span className="dense soft">发布时间：</span>
        <Radio {...choice('queue')}>
          {startsAssistant ? '立即发布（自动拉起抖音发布）' : '立即加入队列'}
        </Radio>
        <Radio {...choice('scheduled')}>定时排期发布</Radio>
      </div>
      {values.mode === 'scheduled' && (
        <MomentFields
          labels={['排期日期（北京时间）', '时间']}
          value={values.moment}
          onChange={(moment) => change({ moment })}
          onKeyDown={holdEnter}
        />
      )}
      <CheckBox
        checked={values.declareAI}
        onChange={(event) => change({ declareAI: event.target.checked })}
      >
        声明视频内容由 AI 生成（自动勾选抖音「内容由AI生成」自主声明）
      </CheckBox>
    </div>
  )
}

function submitText({ values, startsAssistant }: PublishForm): string {
  if (values.mode === 'scheduled') return '确认定时排期'
  return startsAssistant ? '立即发布到抖音' : '立即加入发布队列'
}
