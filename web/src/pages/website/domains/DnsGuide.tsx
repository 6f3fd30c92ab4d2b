import { Button } from '../../../ui/controls/Button.tsx'
import { copyText } from '../../../ui/copy-text.ts'
import { TOUCHES_NOTHING, useAction } from '../../../ui/hooks/use-action.ts'
import { Fact, Facts } from '../../../ui/layout/Facts.tsx'
import { InlineMessage } from '../../../ui/status/InlineMessage.tsx'
import { Note } from '../../../ui/status/Note.tsx'

const COPY_FAILURE = '复制失败，请手动复制解析记录'
const STEPS = [
  '1. 在阿里云、腾讯云、华为云、Cloudflare 等域名解析后台，选择当前域名并新增上面的解析记录。',
  '2. 如果填写的是根域名，例如 example.com，主机记录通常填 @；如果填写 www.example.com，主机记录通常填 www。',
  '3. 解析后需要等待 DNS 生效，通常几分钟到数小时；正式访问还需要平台管理员在服务器/宝塔中绑定该域名并配置 HTTPS 证书。',
  '推荐使用 CNAME，后续服务器 IP 变更时通常不需要用户重新修改解析。',
]

interface DnsGuideProps {
  hostRecord: string
  hasLongSuffix: boolean
  dnsTarget: string
}

export function DnsGuide({ hostRecord, hasLongSuffix, dnsTarget }: DnsGuideProps) {
  const copying = useAction(TOUCHES_NOTHING)
  const copy = () =>
    copying.run(COPY_FAILURE, async (step) => {
      const record = `主机记录：${hostRecord}\n记录类型：CNAME\n记录值：${dnsTarget}`
      if (!(await step(() => copyText(record)))) throw new Error(COPY_FAILURE)
      return '解析记录已复制'
    })

  return (
    <div className="vyr-evidence grid gap-3">
      <div className="flex items-start gap-4">
        <div className="flex-1">
          <h3>域名解析引导</h3>
          <p className="soft dense">
            保存域名前，用户需要先到域名服务商的 DNS
            解析后台添加记录；解析生效后，再回到这里填写并保存域名。
          </p>
        </div>
        <Button small icon="copy" disabled={!dnsTarget} onClick={() => void copy()}>
          复制记录
        </Button>
      </div>
      <Facts>
        <Fact label="主机记录">{hostRecord}</Fact>
        <Fact label="记录类型">CNAME</Fact>
        <Fact label="记录值">{dnsTarget || '请联系平台管理员提供解析地址'}</Fact>
      </Facts>
      <div className="soft dense grid gap-1 border-t border-line pt-3">
        {STEPS.map((step) => (
          <p key={step}>{step}</p>
        ))}
      </div>
      {hasLongSuffix && (
        <Note tone="warning">该域名包含多级后缀，主机记录请以域名服务商实际托管的域名为准。</Note>
      )}
      <InlineMessage {...copying.message} />
    </div>
  )
}
