import type { ChangeEvent, ReactNode } from 'react'
import { newRequestId } from '../../../domain/request-id.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { Input, TextArea } from '../../../ui/controls/Field.tsx'
import { Card } from '../../../ui/layout/Card.tsx'
import type { PromotionEditorProps } from './PromotionSettings.tsx'

const ROWS_MAX = 20

/** What search platforms ask for as proof that the site is the user's. */
export function VerificationSettings(props: PromotionEditorProps) {
  const { form, status, locked, onEdit, onSave, onCopy } = props
  return (
    <Card padded title="站点验证配置">
      <fieldset className="grid min-w-0 gap-4" disabled={locked}>
        <RowList
          title="HTML 文件验证"
          addLabel="添加文件"
          emptyText="暂无验证文件"
          blank={{ fileName: '', content: '' }}
          rows={form.verificationFiles}
          onChange={(verificationFiles) => onEdit({ verificationFiles })}
          renderRow={({ fileName }, field) => (
            <div className="grid min-w-0 flex-1 gap-2">
              <Input
                {...field('fileName', '验证文件名')}
                placeholder="如 googlexxxx.html / baidu_verify_xxx.html"
              />
              <TextArea
                {...field('content', '验证文件内容')}
                rows={2}
                placeholder="粘贴第三方平台给出的文件内容"
              />
              <p className="muted cap wrap-anywhere">
                {status.domain && fileName
                  ? `https://${status.domain}/${fileName}`
                  : '保存后生成公开验证地址'}
              </p>
            </div>
          )}
        />
        <RowList
          title="Meta 标签验证"
          addLabel="添加 Meta"
          emptyText="暂无 Meta 验证标签"
          blank={{ value: '' }}
          rows={form.verificationMetaTags}
          onChange={(verificationMetaTags) => onEdit({ verificationMetaTags })}
          renderRow={(_tag, field) => (
            <Input
              {...field('value', 'Meta 验证标签')}
              className="min-w-0 flex-1"
              placeholder={'<meta name="baidu-site-verification" content="code-xxxx" />'}
            />
          )}
        />
        <RowList
          title="DNS TXT 验证记录"
          addLabel="添加 TXT"
          emptyText="暂无 DNS TXT 记录"
          blank={{ host: '', value: '', note: '' }}
          rows={form.dnsTxtRecords}
          onChange={(dnsTxtRecords) => onEdit({ dnsTxtRecords })}
          renderRow={({ host, value }, field) => (
            <>
              <div className="grid flex-1 grid-cols-3 gap-2">
                <Input
                  {...field('host', 'TXT 主机记录')}
                  placeholder="主机记录，如 @ 或 _google-site-verification"
                />
                <Input {...field('value', 'TXT 记录值')} placeholder="TXT 记录值" />
                <Input {...field('note', 'TXT 备注')} placeholder="备注，如 Google / 百度 / Bing" />
              </div>
              <Button
                kind="quiet"
                onClick={() =>
                  onCopy(`主机记录：${host}\n记录类型：TXT\n记录值：${value}`, 'DNS TXT 已复制')
                }
              >
                复制
              </Button>
            </>
          )}
        />
        <div>
          <Button onClick={onSave}>保存站点验证配置</Button>
        </div>
      </fieldset>
    </Card>
  )
}

type Row<Name extends string> = Record<NoInfer<Name> | '_key', string>

interface FieldProps {
  'aria-label': string
  value: string
  onChange: (event: ChangeEvent<HTMLInputElement | HTMLTextAreaElement>) => void
}

interface RowListProps<Name extends string> {
  title: string
  addLabel: string
  emptyText: string
  blank: Record<Name, string>
  rows: readonly Row<Name>[]
  onChange: (rows: Row<Name>[]) => void
  /** `field` ties a control to one member of the row. */
  renderRow: (
    row: Row<Name>,
    field: (name: NoInfer<Name>, label: string) => FieldProps,
  ) => ReactNode
}

function RowList<Name extends string>(props: RowListProps<Name>) {
  const { title, addLabel, emptyText, blank, rows, onChange, renderRow } = props
  return (
    <div className="grid gap-2 border-b border-line pb-4">
      <div className="flex items-center justify-between">
        <h3>{title}</h3>
        <Button
          small
          icon="plus"
          disabled={rows.length >= ROWS_MAX}
          onClick={() => onChange([...rows, { ...blank, _key: newRequestId() }])}
        >
          {addLabel}
        </Button>
      </div>
      {rows.length === 0 && <p className="muted dense">{emptyText}</p>}
      {rows.map((row, index) => (
        <div key={row._key} className="flex items-start gap-2">
          {renderRow(row, (name, label) => ({
            'aria-label': `${label} ${index + 1}`,
            value: row[name],
            onChange: ({ target }) => onChange(rows.with(index, { ...row, [name]: target.value })),
          }))}
          <Button soft kind="danger" onClick={() => onChange(rows.toSpliced(index, 1))}>
            删除
          </Button>
        </div>
      ))}
    </div>
  )
}
