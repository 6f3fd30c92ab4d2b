import { useEffect, useEffectEvent, useState } from 'react'
import { ConsoleApi } from '../../../api/index.ts'
import { errorMessage } from '../../../api/replies.ts'
import { isImageType } from '../../../api/stored-images.ts'
import { isUnanswered } from '../../../api/write-outcome.ts'
import { asObject, ensure, matches } from '../../../contracts/readers.ts'
import { BRAND_IMAGE_MAX_BYTES } from '../../../domain/brand-data.ts'
import { newRequestId } from '../../../domain/request-id.ts'
import { OWNED_IMAGE } from '../../../domain/web-address.ts'
import { sessionSignal, stepsUntil, type Step } from '../../../session/session-scope.ts'

export type BrandImageKey = 'logoUrl' | 'wechatQrCodeUrl'

interface ImageUpload {
  file: File
  /** A retry sends the same one. */
  requestId: string
  status: 'uploading' | 'ready' | 'error'
  error?: string
}

/** Why a file can't be a logo or a code; empty when it can. */
export function checkBrandImage({ type, size }: File): string {
  if (!isImageType(type)) return '请选择 PNG、JPG、GIF 或 WebP 图片'
  if (size === 0) return '图片文件为空，请重新选择'
  return size > BRAND_IMAGE_MAX_BYTES ? '图片不能超过 5 MiB，请压缩后重新选择' : ''
}

/** The upload of one image field. Unlike an action, a newer one takes the place of the one that runs. */
export function useImageUpload(kind: BrandImageKey, onUploaded: (path: string) => void) {
  const [upload, setUpload] = useState<ImageUpload>()
  const finish = useEffectEvent(onUploaded)

  useEffect(() => {
    if (upload?.status !== 'uploading') return
    const replaced = new AbortController()
    const signal = AbortSignal.any([replaced.signal, sessionSignal()])
    const send = kind === 'logoUrl' ? ConsoleApi.uploadBrandLogo : ConsoleApi.uploadBrandWechatQr
    const run = async (step: Step) => {
      const reply = await step(() => send(upload.file, upload.requestId, { signal }))
      const path = asObject(reply)[kind]
      ensure(matches(OWNED_IMAGE)(path), '上传未返回有效图片地址，请重试')
      setUpload({ ...upload, status: 'ready' })
      finish(path)
    }
    run(stepsUntil(signal)).catch((cause: unknown) => {
      if (signal.aborted) return
      const error = isUnanswered(cause)
        ? '没有收到答复，请重试上传'
        : errorMessage(cause, '图片上传失败，请重试')
      setUpload({ ...upload, status: 'error', error })
    })
    return () => replaced.abort()
  }, [upload, kind])

  return {
    upload,
    start: (file: File, requestId = newRequestId()) =>
      setUpload({ file, requestId, status: 'uploading' }),
    drop: () => setUpload(undefined),
  }
}
