import { Button } from '../../ui/controls/Button.tsx'
import { Card } from '../../ui/layout/Card.tsx'
import { PageHeader } from '../../ui/layout/PageHeader.tsx'
import { ListSkeleton } from '../../ui/lists/ListSkeleton.tsx'
import { LoadFailure } from '../../ui/status/LoadFailure.tsx'
import { SupplierFields } from './supplier/SupplierFields.tsx'
import { SupplierStatus } from './supplier/SupplierStatus.tsx'
import { useSupplierForm } from './supplier/use-supplier-form.ts'

/** How the service reaches the media supplier, and whether new placements are taken. */
export function OfficialMediaApiSettings() {
  const state = useSupplierForm()
  const { stored, form, loadError, saving, refresh } = state
  const loading = !stored && !loadError

  return (
    <>
      <PageHeader
        title="媒体API"
        description="配置媒体供应商接口所需的 API 令牌（secret_key）和接口域名"
        actions={
          <Button icon="refresh-cw" disabled={loading || saving.busy} onClick={refresh}>
            刷新
          </Button>
        }
      />
      <SupplierStatus settings={stored} failed={loadError !== ''} />
      <div className="vyr-cols">
        <Card className="wide:col-span-8" padded>
          {form && <SupplierFields state={state} form={form} />}
          {!form && loading && <ListSkeleton label="加载中…" />}
          {!form && loadError && <LoadFailure text={loadError} onRetry={refresh} />}
        </Card>
        <div className="grid gap-4 wide:col-span-4">
          <Card title="连接状态" padded>
            <div className="soft dense grid gap-2">
              <p>
                保存凭据后，服务按固定间隔投递，重试失败的请求并查询未确认的结果。保存本身不会立即发稿，也不会同步目录。
              </p>
              <p>没有供应商编号的投稿仍由平台人工履约，发布链接在订单详情中核验。</p>
            </div>
          </Card>
          <Card title="配置用途" padded>
            <ul className="soft dense grid list-disc gap-1 pl-4">
              <li>开启或关闭新投稿</li>
              <li>保存服务端供应商凭据</li>
              <li>平台维护媒体资源与人工履约</li>
            </ul>
          </Card>
        </div>
      </div>
    </>
  )
}
