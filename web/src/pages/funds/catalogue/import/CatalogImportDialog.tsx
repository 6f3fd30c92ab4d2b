import { Button } from '../../../../ui/controls/Button.tsx'
import { CheckBox } from '../../../../ui/controls/CheckBox.tsx'
import { Field, Input, Select } from '../../../../ui/controls/Field.tsx'
import { Options } from '../../../../ui/controls/Options.tsx'
import { textFields } from '../../../../ui/controls/text-fields.ts'
import { FilePicker } from '../../../../ui/files/FilePicker.tsx'
import { InlineMessage } from '../../../../ui/status/InlineMessage.tsx'
import { Note } from '../../../../ui/status/Note.tsx'
import { MediaDialog } from '../../media-widgets.tsx'
import type { CatalogImport } from './use-catalog-import.ts'

const ROUNDINGS = { none: '保留分', yuan: '取整到元', 'ten-yuan': '取整到十元' }

interface CatalogImportDialogProps {
  importer: CatalogImport
  onClose: () => void
}

export function CatalogImportDialog({ importer, onClose }: CatalogImportDialogProps) {
  const { file, pricing, setPricing, importing, syncing } = importer
  const busy = importing.busy || syncing.busy
  const field = textFields(pricing, setPricing)

  return (
    <MediaDialog title="导入媒体价目表" busy={busy} onClose={onClose}>
      <fieldset className="grid min-w-0 gap-4" disabled={busy}>
        <p className="soft dense">
          请选择已转换好的 JSON
          价目表。媒体编号用于识别同一资源；新导入的资源默认停用，不会覆盖已人工启用的资源。
        </p>
        <div className="vyr-actions">
          <FilePicker accept=".json,application/json" onPick={([one]) => importer.chooseFile(one)}>
            JSON 价目表
          </FilePicker>
          <span className="soft dense wrap-anywhere">{file?.name ?? '未选择文件'}</span>
        </div>
        <div className="grid grid-cols-3 gap-3">
          <Field label="加价比例（%）">
            <Input inputMode="decimal" {...field('markupPercent')} />
          </Field>
          <Field label="固定加价（元）">
            <Input inputMode="decimal" {...field('fixedFee')} />
          </Field>
          <Field label="取整">
            <Select {...field('rounding')}>
              <Options of={ROUNDINGS} />
            </Select>
          </Field>
          <CheckBox
            className="col-span-full"
            checked={pricing.roundUp}
            onChange={({ target }) => setPricing({ ...pricing, roundUp: target.checked })}
          >
            取整时向上取整
          </CheckBox>
        </div>
        <Note>
          采购价单独保存，新资源按此规则得到首次差价；再次导入只更新采购价，并按已保存的差价重算售价。导入不会向外下单，也不会启用媒体。
        </Note>
        <InlineMessage {...importing.message} />
        <div className="vyr-actions justify-end">
          <Button onClick={onClose}>关闭</Button>
          <Button
            kind="primary"
            busy={importing.busy}
            disabled={!file}
            onClick={() => file && void importer.importPriceList(file)}
          >
            {importing.busy ? '正在导入…' : '开始导入'}
          </Button>
        </div>
        <section className="grid gap-3 border-t border-line pt-4">
          <div>
            <h3>从供应商同步目录</h3>
            <p className="soft dense">
              无需文件，直接拉取供应商最新目录和下架清单，按上面的加价规则入库。已下架的资源在本地停用，新资源默认停用，不会下单。服务每
              24 小时自动增量同步一次，保留差价和启用状态。
            </p>
          </div>
          <div className="flex flex-wrap items-end gap-3">
            <Field label="同步范围" className="flex-auto">
              <Select
                value={importer.range}
                onChange={({ target }) => importer.chooseRange(target.value)}
              >
                <option value="">全量同步（网媒/自媒体/公众号/微博/小红书/短视频）</option>
                <option value="24">增量同步：近 24 小时变动</option>
                <option value="72">增量同步：近 3 天变动</option>
              </Select>
            </Field>
            <Button
              icon="refresh-cw"
              busy={syncing.busy}
              onClick={() => void importer.syncSupplierCatalog()}
            >
              {syncing.busy ? '正在同步…' : '从供应商同步目录'}
            </Button>
          </div>
          <InlineMessage {...syncing.message} />
        </section>
      </fieldset>
    </MediaDialog>
  )
}
