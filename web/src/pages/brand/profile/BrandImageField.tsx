import { useState } from 'react'
import { ConsoleApi } from '../../../api/index.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { FilePicker } from '../../../ui/files/FilePicker.tsx'
import { useObjectUrl } from '../../../ui/files/use-object-url.ts'
import { useResource } from '../../../ui/hooks/use-resource.ts'
import { Icon } from '../../../ui/Icon.tsx'
import { InlineMessage } from '../../../ui/status/InlineMessage.tsx'
import { checkBrandImage, useImageUpload, type BrandImageKey } from './use-image-upload.ts'

const KINDS = {
  logoUrl: { label: '品牌Logo', noun: 'Logo', hint: '' },
  wechatQrCodeUrl: {
    label: '公众号二维码',
    noun: '二维码',
    hint: '配置后，官网首页“联系我们”的微信信息鼠标悬浮时展示二维码。',
  },
}

const UPLOAD_TEXTS = { uploading: '正在上传图片…', ready: '图片已上传，保存配置后生效', error: '' }

interface BrandImageFieldProps {
  kind: BrandImageKey
  /** The image's path in the form, and in the saved profile. */
  value: string
  savedUrl: string
  disabled: boolean
  onChange: (path: string) => void
  /** While an upload runs or has failed, the form can't be saved. */
  onPending: (pending: boolean) => void
}

export function BrandImageField(props: BrandImageFieldProps) {
  const { kind, value, savedUrl, disabled, onChange, onPending } = props
  const { label, noun, hint } = KINDS[kind]
  const [refusal, setRefusal] = useState('')
  const settle = (path: string) => {
    onChange(path)
    onPending(false)
  }
  const { upload, start, drop } = useImageUpload(kind, settle)
  const preview = usePreview(upload?.file, value)

  const choose = (file: File) => {
    const problem = checkBrandImage(file)
    setRefusal(problem)
    if (problem) return
    onPending(true)
    start(file)
  }
  const resetTo = (path: string) => {
    drop()
    setRefusal('')
    settle(path)
  }
  const isChanged = upload !== undefined || value !== savedUrl
  const error = refusal || upload?.error || preview.error
  const status = upload ? UPLOAD_TEXTS[upload.status] : isChanged && '保存配置后移除图片'

  return (
    <fieldset className="col-span-full flex min-w-0 gap-4" aria-label={label} disabled={disabled}>
      <span className="vyr-picture is-whole size-24 shrink-0">
        {preview.url && !preview.error ? (
          <img src={preview.url} alt={label} onError={preview.markBroken} />
        ) : (
          <Icon name={preview.error ? 'image-off' : 'image'} size={20} />
        )}
      </span>
      <div className="grid content-center gap-1">
        <span className="soft dense">{label}</span>
        <div className="vyr-actions">
          <FilePicker
            small
            accept="image/png,image/jpeg,image/gif,image/webp"
            onPick={([file]) => choose(file)}
          >
            {upload || value ? `更换${noun}` : `上传${noun}`}
          </FilePicker>
          {upload?.status === 'error' && (
            <Button small onClick={() => start(upload.file, upload.requestId)}>
              重试上传
            </Button>
          )}
          {preview.error && (
            <Button small onClick={preview.retry}>
              重试预览
            </Button>
          )}
          {isChanged && (
            <Button small kind="quiet" onClick={() => resetTo(savedUrl)}>
              {upload?.status === 'uploading' ? '取消上传' : '取消更改'}
            </Button>
          )}
          {!isChanged && value && (
            <Button small kind="quiet" onClick={() => resetTo('')}>
              移除{noun}
            </Button>
          )}
        </div>
        <InlineMessage text={error} ok={false} />
        {!error && status && (
          <p className="soft dense" role="status">
            {status}
          </p>
        )}
        <p className="cap muted">
          支持 PNG、JPG、GIF、WebP，单张不超过 5 MiB；上传后点击保存配置生效。{hint}
        </p>
      </div>
    </fieldset>
  )
}

/** The chosen file for as long as there is one, else the stored image. */
function usePreview(chosen: File | undefined, path: string) {
  const stored = useResource(path, (signal) => ConsoleApi.brandAsset(path, { signal }), {
    enabled: !chosen && path !== '',
    failure: '图片加载失败，请重试',
  })
  const url = useObjectUrl(chosen ?? stored.data)
  const [broken, setBroken] = useState<string>()
  return {
    url,
    error: stored.error || (url && url === broken ? '图片预览失败，请重试' : ''),
    markBroken: () => setBroken(url),
    retry: () => {
      setBroken(undefined)
      if (!chosen) stored.reload()
    },
  }
}
