import { dotted } from '../../../domain/text/phrases.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { Field, Input, TextArea } from '../../../ui/controls/Field.tsx'
import { Card } from '../../../ui/layout/Card.tsx'
import { InlineMessage } from '../../../ui/status/InlineMessage.tsx'
import { yuan } from '../media-widgets.tsx'
import { cartTotal, entryPrice, type Cart } from './cart.ts'
import { nameWithPlacement } from './media-texts.ts'

/** What goes to the media with the article. */
export interface OrderNotes {
  remark: string
  sourceUrl: string
}

interface OrderFormProps {
  cart: Cart
  /** Of the chosen article, which a search may have taken out of the list. */
  articleTitle: string | undefined
  notes: OrderNotes
  onNotes: (notes: OrderNotes) => void
  quoting: boolean
  error: string
  onQuote: () => void
}

export function OrderForm(props: OrderFormProps) {
  const { cart, articleTitle, notes, onNotes, quoting, error, onQuote } = props
  const needsVideo = cart.some(
    ({ medium, placement }) => medium.platform === '短视频' || placement?.key === 'video_note',
  )
  return (
    <Card
      className="wide:col-span-4"
      title={`已选媒体 ${cart.length}`}
      actions={<b className="num">合计 {yuan(cartTotal(cart))}</b>}
    >
      <div className="vyr-card-body grid gap-4">
        <ul className="soft dense num grid gap-1 wrap-anywhere">
          {cart.map((entry) => (
            <li key={entry.medium.id}>
              {dotted(
                nameWithPlacement(entry.medium.name, entry.placement),
                yuan(entryPrice(entry)),
              )}
            </li>
          ))}
        </ul>
        {articleTitle && <p className="dense wrap-anywhere">稿件：{articleTitle}</p>}
        <Field
          label={
            needsVideo
              ? '素材/参考链接（选填，短视频/小红书视频笔记建议填写）'
              : '素材/参考链接（选填）'
          }
        >
          <Input
            type="url"
            maxLength={2048}
            placeholder="https://（例如视频素材下载链接或参考来源）"
            value={notes.sourceUrl}
            onChange={({ target }) => onNotes({ ...notes, sourceUrl: target.value })}
          />
        </Field>
        <Field label="投稿备注">
          <TextArea
            rows={3}
            maxLength={1000}
            placeholder="填写投稿要求，例如指定栏目或发布时间"
            value={notes.remark}
            onChange={({ target }) => onNotes({ ...notes, remark: target.value })}
          />
        </Field>
        <p className="muted cap">先获取服务端报价，核对后提交并冻结额度。</p>
        <InlineMessage text={error} ok={false} />
        <Button
          kind="primary"
          busy={quoting}
          disabled={!articleTitle || cart.length === 0}
          onClick={onQuote}
        >
          获取报价并核对
        </Button>
      </div>
    </Card>
  )
}
