import { useState } from 'react'
import { ConsoleApi } from '../../../api/index.ts'
import {
  isOpenDomainRequest,
  readDomainRequests,
  type DomainRequest,
} from '../../../contracts/website/domain-request.ts'
import { localTime } from '../../../domain/time/local-time.ts'
import { DomainStatusChip } from '../../../features/platform-brand/DomainStatusChip.tsx'
import { loginDomainDnsHint, type DnsHint } from '../../../features/platform-brand/login-domain.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { Field, Input, TextArea } from '../../../ui/controls/Field.tsx'
import { useAction } from '../../../ui/hooks/use-action.ts'
import { useCreation } from '../../../ui/hooks/use-creation.ts'
import { useResource } from '../../../ui/hooks/use-resource.ts'
import { Card } from '../../../ui/layout/Card.tsx'
import { Fact, Facts } from '../../../ui/layout/Facts.tsx'
import { InlineMessage } from '../../../ui/status/InlineMessage.tsx'
import { HintList } from '../HintList.tsx'
import { useCopied } from '../../../ui/hooks/use-copied.ts'

const REQUEST_TYPE = 'agent_login'
const COPY_MESSAGE_MS = 1500

const DNS_HINTS = [
  '在阿里云、腾讯云 DNSPod、Cloudflare 等服务商的“域名解析”中添加上面的记录。',
  '根域名的主机记录填 @，www 域名填 www。',
  '解析生效需要几分钟到几小时；平台管理员还需在服务器绑定域名并安装 HTTPS 证书。',
  '全部完成后，用户通过该域名访问才会看到品牌登录页。',
]

/** The road to a sign-in domain: a DNS record, then a request that the operator settles. */
export function LoginDomainCard({ bound, dnsTarget }: { bound: string; dnsTarget: string }) {
  const [domain, setDomain] = useState(bound)
  const boundHint = bound && `；当前已绑定：${bound}`
  return (
    <Card className="wide:col-span-7" aria-label="登录域名绑定">
      <div className="vyr-card-body grid gap-4">
        <Field
          label="登录域名"
          hint={`归属用户通过此域名访问时将看到定制化的品牌登录页${boundHint}`}
        >
          <Input
            value={domain}
            placeholder="login.example.com（留空使用默认）"
            onChange={({ target }) => setDomain(target.value)}
          />
        </Field>
        <DnsGuide hint={loginDomainDnsHint(domain, dnsTarget)} />
      </div>
      <BindingRequest domain={domain.trim()} />
    </Card>
  )
}

function DnsGuide({ hint: { recordHost, recordType, recordValue, note } }: { hint: DnsHint }) {
  const { copied, copy } = useCopied(COPY_MESSAGE_MS, COPY_MESSAGE_MS)
  const record = `主机记录：${recordHost}\n记录类型：${recordType}\n记录值：${recordValue}`
  return (
    <section className="vyr-evidence grid gap-3">
      <div className="flex items-start justify-between gap-3">
        <div>
          <h3>登录域名解析引导</h3>
          <p className="soft dense">请先到域名的 DNS 服务商添加解析记录，再在这里填写域名。</p>
        </div>
        <Button small icon="copy" onClick={() => copy(record)}>
          复制记录
        </Button>
      </div>
      <Facts across>
        <Fact label="主机记录">{recordHost}</Fact>
        <Fact label="记录类型">{recordType}</Fact>
        <Fact label="记录值">{recordValue}</Fact>
      </Facts>
      <HintList hints={DNS_HINTS} />
      <p className="muted cap">{note}</p>
      {copied && (
        <InlineMessage
          ok={copied.ok}
          text={copied.ok ? '解析记录已复制' : '复制失败，请手动复制解析记录'}
        />
      )}
    </section>
  )
}

function BindingRequest({ domain }: { domain: string }) {
  const list = useResource('agent-login-domain-requests', readLoginDomainRequests)
  const [note, setNote] = useState('')
  const submitting = useAction([list])
  const create = useCreation()
  const requests = list.data ?? []
  const pending = requests.some(isOpenDomainRequest)

  const submitLoginDomainRequest = () =>
    submitting.run('提交申请失败', async (step) => {
      if (!domain) throw new Error('请先填写登录域名，再提交平台绑定申请。')
      if (pending) return '当前已有登录域名绑定申请待处理，请等待平台管理员处理或点击刷新进度。'
      await create<unknown>(step, {
        send: () => ConsoleApi.createDomainRequest(domain, note, REQUEST_TYPE),
        // There is never more than one open request.
        find: async () => (await readLoginDomainRequests()).find(isOpenDomainRequest),
      })
      setNote('')
      list.reload()
      return '登录域名绑定申请已提交，请等待平台管理员处理。'
    })

  return (
    <section className="vyr-card-body grid gap-3 border-t border-line">
      <div>
        <h3>平台绑定申请</h3>
        <p className="soft dense">
          解析完成后提交申请。平台管理员会在服务器绑定域名、安装证书，然后登记为您的登录域名。
        </p>
      </div>
      {requests[0] && <LatestRequest request={requests[0]} />}
      <TextArea
        aria-label="登录域名申请说明"
        rows={3}
        maxLength={2000}
        placeholder="可补充：是否已完成解析、DNS 服务商、使用 www 还是根域名"
        disabled={pending || submitting.busy}
        value={note}
        onChange={({ target }) => setNote(target.value)}
      />
      <InlineMessage {...submitting.message} />
      <InlineMessage ok={false} text={list.error} />
      <div className="vyr-actions">
        <Button
          kind="primary"
          soft
          busy={submitting.busy}
          disabled={pending || list.reading || submitting.locked}
          onClick={() => void submitLoginDomainRequest()}
        >
          {pending ? '已有申请待处理' : '提交绑定申请'}
        </Button>
        <Button kind="quiet" icon="refresh-cw" disabled={list.reading} onClick={list.reload}>
          刷新进度
        </Button>
      </div>
    </section>
  )
}

const readLoginDomainRequests = async () =>
  readDomainRequests(await ConsoleApi.domainRequests()).filter(
    ({ requestType }) => requestType === REQUEST_TYPE,
  )

function LatestRequest({ request }: { request: DomainRequest }) {
  return (
    <div className="soft dense flex flex-wrap items-center gap-x-4 gap-y-1 wrap-anywhere">
      <DomainStatusChip request={request} prefix="最近申请：" />
      <span>申请域名：{request.domain}</span>
      <span>提交时间：{localTime(request.createdAt) || '-'}</span>
      {request.adminNote && <span className="basis-full">处理说明：{request.adminNote}</span>}
    </div>
  )
}
