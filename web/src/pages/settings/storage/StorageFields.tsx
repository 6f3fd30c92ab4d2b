import { useId, useState, type ReactNode } from 'react'
import type { StorageSettings } from '../../../contracts/settings/channel-settings.ts'
import { IconButton } from '../../../ui/controls/Button.tsx'
import { Input } from '../../../ui/controls/Field.tsx'
import { HintList } from '../HintList.tsx'
import { DEFAULT_PATH_PREFIX, type StorageForm } from './storage-form.ts'

interface FieldTexts {
  name: keyof StorageForm
  label: string
  placeholder: (saved: StorageSettings) => string
  note?: string
  helpTitle: string
  link?: { address: string; text: string }
  help: string[]
}

const FIELDS: readonly FieldTexts[] = [
  {
    name: 'endpoint',
    label: 'Endpoint（访问域名）',
    placeholder: () => '如：oss-cn-hangzhou.aliyuncs.com',
    helpTitle: 'Endpoint 是什么？',
    help: [
      'Endpoint 是存储的访问域名，形如 oss-cn-地域.aliyuncs.com。',
      '只接受阿里云官方地域域名，服务端使用 HTTPS 访问，不支持自定义 CDN 域名。',
      '公网域名，例如 oss-cn-hangzhou.aliyuncs.com。',
      '内网域名供同地域的服务器使用，不产生流量费，例如 oss-cn-hangzhou-internal.aliyuncs.com。',
    ],
  },
  {
    name: 'accessKeyId',
    label: 'AccessKey ID',
    placeholder: ({ accessKeyId }) =>
      accessKeyId ? `已配置 (${accessKeyId})` : '输入阿里云 AccessKey ID',
    helpTitle: '如何获取 AccessKey？',
    link: { address: 'https://ram.console.aliyun.com/manage/ak', text: '打开 RAM AccessKey 页面' },
    help: [
      '创建专用的 RAM 子账号，不要使用主账号或全权限策略。',
      '只授予读取 Bucket ACL，以及在路径前缀内写入、读取、设置私有对象 ACL 和删除对象的权限；开启版本控制时还需删除对象版本。',
      '把 AccessKey ID 填在这里，Secret 填在下一栏。',
      '安全提示：始终使用只具备必要 OSS 权限的 RAM 子账号。',
    ],
  },
  {
    name: 'accessKeySecret',
    label: 'AccessKey Secret',
    placeholder: ({ accessKeySecret }) =>
      accessKeySecret ? '已配置，留空则保持不变' : '输入阿里云 AccessKey Secret',
    note: '仅在保存时传输，前端不持久化存储明文',
    helpTitle: 'AccessKey Secret 安全说明',
    help: [
      'Secret 只在保存时发送到服务端，不会写入浏览器存储。',
      '保存后服务端只返回掩码，不含任何明文片段。',
      '输入新的值即可替换。',
      '忘记 Secret 时，请在阿里云 RAM 控制台重新创建。',
    ],
  },
  {
    name: 'bucket',
    label: 'Bucket（存储空间）',
    placeholder: () => '如：my-vyr-album',
    helpTitle: '如何创建 Bucket？',
    link: { address: 'https://oss.console.aliyun.com/bucket', text: '打开 OSS 控制台' },
    help: [
      '点击“创建 Bucket”。',
      '取一个全局唯一的名称，它就是这一栏要填的值。',
      '地域须与 Endpoint 一致。',
      '读写权限选择“私有”：图片通过本系统的地址读取，无需公开 Bucket 或浏览器跨域规则。',
    ],
  },
  {
    name: 'pathPrefix',
    label: '存储路径前缀',
    placeholder: () => DEFAULT_PATH_PREFIX,
    helpTitle: '存储路径前缀是什么？',
    help: [
      '它是 Bucket 中的文件夹：前缀为 vyr-album/ 时，图片保存为 vyr-album/xxx.jpg。',
      '必须以 / 结尾，可以有多级，例如 vyr-album/2024/。',
      '默认的 vyr-album/ 无需修改。',
    ],
  },
]

interface StorageFieldsProps {
  form: StorageForm
  saved: StorageSettings
  disabled: boolean
  onChange: (change: Partial<StorageForm>) => void
}

export function StorageFields({ form, saved, disabled, onChange }: StorageFieldsProps) {
  const [explained, setExplained] = useState<keyof StorageForm>()
  return FIELDS.map((field) => (
    <StorageField
      key={field.name}
      field={field}
      open={explained === field.name}
      onToggle={() => setExplained(explained === field.name ? undefined : field.name)}
    >
      {(id) => (
        <Input
          id={id}
          type={field.name === 'accessKeySecret' ? 'password' : 'text'}
          autoComplete={field.name === 'accessKeySecret' ? 'new-password' : 'off'}
          autoCorrect="off"
          autoCapitalize="off"
          spellCheck={false}
          placeholder={field.placeholder(saved)}
          disabled={disabled}
          value={form[field.name]}
          onChange={({ target }) => onChange({ [field.name]: target.value })}
        />
      )}
    </StorageField>
  ))
}

interface StorageFieldProps {
  field: FieldTexts
  open: boolean
  onToggle: () => void
  children: (id: string) => ReactNode
}

function StorageField({ field, open, onToggle, children }: StorageFieldProps) {
  const { label, note, helpTitle, link, help } = field
  const id = useId()
  return (
    <div className="vyr-field">
      <div className="-my-1.5 flex items-center">
        <label className="soft dense" htmlFor={id}>
          {label}
        </label>
        <IconButton
          icon="circle-help"
          iconSize={14}
          label={`${label} 说明`}
          aria-expanded={open}
          onClick={onToggle}
        />
      </div>
      {children(id)}
      {note && <small>{note}</small>}
      {open && (
        <div className="vyr-evidence grid justify-items-start gap-2">
          <h3>{helpTitle}</h3>
          {link && (
            <a
              className="dense text-accent underline"
              href={link.address}
              target="_blank"
              rel="noreferrer"
            >
              {link.text}
            </a>
          )}
          <HintList hints={help} />
        </div>
      )}
    </div>
  )
}
