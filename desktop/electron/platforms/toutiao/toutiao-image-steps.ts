import type { LoadedImage } from '../../publishing/content/prepared-content.ts'
import type { Failure } from '../kit/adapter-run.ts'
import { waitForContent } from '../kit/draft-steps.ts'
import { imageKeysToPin } from '../kit/image-keys.ts'
import { prepareToutiaoImage } from './input/toutiao-image-recovery.ts'
import { formatToutiaoInputTrace } from './input/toutiao-input-diagnostics.ts'
import type { ImageRequest, ImageSlot } from './toutiao-commands.ts'
import type { ToutiaoRun } from './toutiao-run.ts'
import { CONFIRM_LABELS, DELIVERY_LABELS, FAILURES, SLOT_LABELS } from './toutiao-texts.ts'

export async function uploadImages(run: ToutiaoRun): Promise<void> {
  const { images } = run.content
  if (images.length > 0) run.stage('images')
  for (const [index, image] of images.entries()) {
    try {
      await deliverImage(run, image, { purpose: 'body', ...(await makeSlot(run, image)) })
      await waitUntilPlaced(run, image, index + 1)
    } finally {
      await run.browser.discardImage()
    }
  }
  await waitForContent(run, FAILURES.contentDiffers)
}

/** Hands the image's file to the picker that `opening` brings up. The caller discards it afterwards. */
export async function deliverImage(
  run: ToutiaoRun,
  image: LoadedImage,
  opening: ImageRequest,
): Promise<void> {
  const { browser } = run
  const { purpose } = opening
  await browser.armImageUpload(image)
  if (!(await browser.command('image', opening)).inserted) run.fail(FAILURES.noImageTool)
  const delivery = await browser.takeImageUpload({
    openPicker: (uploadId, openEntry) =>
      browser.command('image', { purpose, openPicker: true, uploadId, openEntry }),
  })
  if (!delivery.uploaded) {
    const label = DELIVERY_LABELS.get(delivery.reason) ?? '图片文件未能交付给上传控件'
    run.fail(['IMAGE_FILE_INJECTION_FAILED', `头条${label}，已停止提交`])
  }
  const { accepted } = await browser.command('image', { purpose, uploaded: true })
  if (!accepted) run.fail(FAILURES.pickerChanged)
}

async function makeSlot(run: ToutiaoRun, { marker }: LoadedImage): Promise<ImageSlot> {
  const answer = await prepareToutiaoImage(run.browser, { marker }, { signal: run.signal })
  if (answer.prepared) return answer.slot
  const { reason, mutationStarted, recoveryAttempts, inputTrace } = answer
  const detail = (SLOT_LABELS.get(reason) ?? '选区回读') + formatToutiaoInputTrace(inputTrace)
  return run.fail(
    [
      'IMAGE_SELECTION_CHANGED',
      `头条配图位置未能在编辑器中稳定确认，已保留草稿，未继续上传（${detail}）`,
    ],
    { reason, mutationStarted, recoveryAttempts },
  )
}

/** Confirms the picker, and pins the image's key once the body holds `count` images of the platform. */
async function waitUntilPlaced(run: ToutiaoRun, image: LoadedImage, count: number): Promise<void> {
  const { browser } = run
  let pickerState: string | undefined
  const fail = ([code, message]: Failure) =>
    run.fail([code, pickerState ? `${message}（${pickerState}）` : message])

  const placed = await run.poll(run.waits.imageUpload, async () => {
    const picker = await browser.command('image', { purpose: 'body', confirm: true })
    pickerState = CONFIRM_LABELS.get(picker.reason)
    const check = await browser.command('check', run.spec)
    if (picker.failed || check.failed) fail(FAILURES.imageRefused)
    const isSettled = check.ready && !check.pending && check.external === 0
    return isSettled && check.uploaded === count && !check.markers?.includes(image.marker) && check
  })
  if (!placed) return fail(FAILURES.imageNotPlaced)
  const imageKeys = imageKeysToPin(placed.imageKeys, count, run.spec.imageKeys)
  run.spec = { ...run.spec, imageKeys: imageKeys ?? run.fail(FAILURES.imageKeysChanged) }
}
