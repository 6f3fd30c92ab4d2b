import { Button } from '../../../ui/controls/Button.tsx'
import { Field, Input } from '../../../ui/controls/Field.tsx'
import { useCopied } from '../../../ui/hooks/use-copied.ts'

const COPIED_MS = 2000

export function WebhookAddress({ address }: { address: string }) {
  const { copied, copy } = useCopied(COPIED_MS)
  return (
    <Field
      label="Webhook 事件订阅回调地址"
      hint="请在抖音开放平台「事件订阅」中配置此地址并勾选 `create_video`，服务端会自动校验 `X-Douyin-Signature`。"
      error={copied?.ok === false ? '复制失败，请手动选中 Webhook 地址复制。' : ''}
    >
      <div className="flex gap-2">
        <Input readOnly className="min-w-0 flex-1" value={address || '/api/webhooks/douyin'} />
        <Button
          icon={copied?.ok ? 'check' : 'copy'}
          disabled={!address}
          onClick={() => copy(address)}
        >
          {copied?.ok ? '已复制' : '复制'}
        </Button>
      </div>
    </Field>
  )
}
