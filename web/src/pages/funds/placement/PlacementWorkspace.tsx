import { useState } from 'react'
import { useNavigate } from 'react-router'
import { OfficialMediaApi } from '../../../api/official-media.ts'
import { MAX_ORDER_MEDIA, type MediaCategory } from '../../../contracts/official-media/labels.ts'
import { parseMediaQuote, type MediaQuote } from '../../../contracts/official-media/quote.ts'
import { WalletDisplay } from '../../../features/wallets/WalletDisplay.tsx'
import { useWalletAsset } from '../../../features/wallets/WalletProvider.tsx'
import { Button } from '../../../ui/controls/Button.tsx'
import { useAction } from '../../../ui/hooks/use-action.ts'
import { PageHeader } from '../../../ui/layout/PageHeader.tsx'
import { Note } from '../../../ui/status/Note.tsx'
import { categoryAccent } from '../media-widgets.tsx'
import { useMediaWriteJournal } from '../writes/media-write-journal.ts'
import { MediaWriteNotice } from '../writes/MediaWriteNotice.tsx'
import { ArticleChoice } from './ArticleChoice.tsx'
import { quoteRequest, type CartChange } from './cart.ts'
import { MediaCatalogDesk } from './MediaCatalogDesk.tsx'
import { OrderForm } from './OrderForm.tsx'
import { PlacementNavigation, type PlacementStep } from './PlacementNavigation.tsx'
import { QuoteConfirmDialog } from './QuoteConfirmDialog.tsx'
import { useCatalog } from './use-catalog.ts'
import './placement.css'

const EMPTY_CART: CartChange = { cart: [], overflowed: false }
const TOO_MANY = `每笔投稿最多选择 ${MAX_ORDER_MEDIA} 个媒体`

/** From choosing media of one category and an article to the submission of their quote. */
export function PlacementWorkspace({ category }: { category: MediaCategory }) {
  const navigate = useNavigate()
  const catalog = useCatalog(category)
  const wallet = useWalletAsset('media')
  const write = useMediaWriteJournal()
  const quoting = useAction([catalog])
  const [stage, setStage] = useState<PlacementStep>('media')
  const [{ cart, overflowed }, changeCart] = useState(EMPTY_CART)
  const [search, setSearch] = useState('')
  const [article, setArticle] = useState<{ id: string; title: string }>()
  const [notes, setNotes] = useState({ remark: '', sourceUrl: '' })
  const [quote, setQuote] = useState<MediaQuote>()

  const requestQuote = () =>
    quoting.look('报价读取失败，请重试', async (step, signal) => {
      if (!article) return
      const request = quoteRequest(cart, category, article.id)
      const reply = await step(() => OfficialMediaApi.quote(request, signal))
      setQuote(parseMediaQuote(reply, request))
      wallet.reload()
    })

  const goTo = (next: PlacementStep) => {
    quoting.dismiss()
    setStage(next)
  }

  const startOver = () => {
    changeCart(EMPTY_CART)
    setNotes({ ...notes, sourceUrl: '' })
    goTo('media')
    catalog.reload()
  }

  return (
    <div className="contents" style={categoryAccent(category)}>
      <PageHeader
        title="媒体投放"
        description="按频道、地区、收录和价格筛选媒体，选好后绑定系统稿件"
        actions={
          <Button icon="activity" onClick={() => void navigate('/official-media/progress')}>
            投稿进度
          </Button>
        }
      />
      <MediaWriteNotice write={write} onContinue={startOver} />
      <div className="grid grid-cols-[minmax(220px,1fr)_3fr] gap-4 max-sm:grid-cols-1">
        <WalletDisplay mediaOnly />
        <Note>
          <p>本次投稿使用媒体余额，不扣算力余额。主金额为可用额度，冻结额度暂不可使用。</p>
          <p>
            确认后冻结相应额度。有供应商编号的媒体自动投递，失败会重试，发布后结算；其余由平台人工处理。供应商撤稿、拒稿或取消会释放额度，结算后撤稿会退回额度。
          </p>
        </Note>
      </div>
      <PlacementNavigation
        category={category}
        current={quote ? 'quote' : stage}
        canChooseArticle={cart.length > 0 && !write.locked}
        onStep={goTo}
      />
      {stage === 'media' ? (
        <MediaCatalogDesk
          catalog={catalog}
          cart={cart}
          locked={write.locked || quoting.busy}
          refusal={overflowed ? TOO_MANY : ''}
          onCartChange={changeCart}
          onNext={() => goTo('article')}
        />
      ) : (
        <fieldset className="vyr-cols min-w-0" disabled={write.locked || quoting.busy}>
          <ArticleChoice
            search={search}
            onSearch={setSearch}
            chosenId={article?.id}
            onChoose={setArticle}
          />
          <OrderForm
            cart={cart}
            articleTitle={article?.title}
            notes={notes}
            onNotes={setNotes}
            quoting={quoting.busy}
            error={quoting.error}
            onQuote={() => void requestQuote()}
          />
        </fieldset>
      )}
      {quote && (
        <QuoteConfirmDialog
          quote={quote}
          cart={cart}
          notes={notes}
          write={write}
          onClose={() => setQuote(undefined)}
        />
      )}
    </div>
  )
}
