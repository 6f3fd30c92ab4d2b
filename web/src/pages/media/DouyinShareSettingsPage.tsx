import { Navigate } from 'react-router'
import type { DouyinShareSettings } from '../../contracts/media/douyin-share.ts'
import { localTime } from '../../domain/time/local-time.ts'
import { getSessionUser } from '../../session/session-store.ts'
import { Button } from '../../ui/controls/Button.tsx'
import { useSessionIdentity } from '../../ui/hooks/session-identity.ts'
import { Card } from '../../ui/layout/Card.tsx'
import { PageHeader } from '../../ui/layout/PageHeader.tsx'
import { InlineMessage } from '../../ui/status/InlineMessage.tsx'
import { Stat } from '../../ui/status/Stat.tsx'
import { DouyinShareSettingsForm } from './share-settings/DouyinShareSettingsForm.tsx'
import { useShareSettings } from './share-settings/use-share-settings.ts'

const DOUYIN_SHARE_GUIDE_STEPS = [
  '在抖音开放平台创建应用（网站应用或移动应用），完成企业主体认证并获取 Client Key 与 Client Secret。',
  '开通图文分享所需权限集：h5.share（H5 分享）、open.get.ticket（票据获取）、jump.basic（端外拉起）、aweme.share（视频/图文分享）。',
  '在开放平台配置图片白名单域名（与当前 VYR 公网 HTTPS 域名一致），并在事件订阅中启用 Webhook 事件 create_video，回调地址填下方地址。',
  '将凭据填入下方表单并保存，点击「测试连通性」确认可正常换取 client_token 与 open_ticket。',
]

export function DouyinShareSettingsPage() {
  const identity = useSessionIdentity()
  if (getSessionUser()?.role !== 'platform') return <Navigate replace to="/" />
  return <ShareSettingsView key={identity} />
}

function ShareSettingsView() {
  const settings = useShareSettings()
  const { record, action } = settings
  return (
    <>
      <PageHeader
        title="抖音开放平台配置"
        description="配置全局抖音 H5/PC 扫码图文发布凭据与 Webhook 回调参数（仅系统管理员可见）"
        actions={
          <Button
            icon="refresh-cw"
            disabled={action.busy}
            busy={action.running === 'load'}
            onClick={() => void settings.load()}
          >
            刷新配置
          </Button>
        }
      />
      {!record && <InlineMessage {...action.message} />}
      <StatusFigures record={record} />
      <div className="vyr-cols">
        <Card padded className="wide:col-span-8">
          <DouyinShareSettingsForm settings={settings} />
        </Card>
        <Card padded title="接入准备清单" className="wide:col-span-4">
          <p className="dense soft">
            抖音已限制通用 SaaS 后端静默代发，网页端采用官方合规的「H5/PC 扫码发布 + Webhook
            回执」方案：用户扫码在手机抖音确认发布，系统自动接收回执更新状态。
          </p>
          <ol className="dense mt-3 grid list-decimal gap-3 pl-5">
            {DOUYIN_SHARE_GUIDE_STEPS.map((step) => (
              <li key={step}>{step}</li>
            ))}
          </ol>
        </Card>
      </div>
    </>
  )
}

function StatusFigures({ record }: { record: DouyinShareSettings | undefined }) {
  const credentials = record?.configured ? (
    <span className="text-success">已配置 Client Key / Secret</span>
  ) : (
    <span className="text-warning">尚未完整配置</span>
  )
  return (
    <Card className="vyr-figures">
      <Stat
        words
        label="功能开关"
        value={record && (record.enabled ? '已开启扫码发布' : '未启用')}
      />
      <Stat words label="应用凭据" value={record && credentials} />
      <Stat
        words
        label="最近更新时间"
        value={record && (localTime(record.updatedAt) || '未保存')}
      />
    </Card>
  )
}
