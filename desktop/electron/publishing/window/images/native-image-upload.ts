import type { AnyCommands, PageCommands } from '../command-contract.ts'
import type { ImageUploadOptions, ImageUploadWindow, PublishingWindow } from '../window-contract.ts'
import { ImageUploader } from './image-uploader.ts'

/**
 * Lets a window deliver images through the platform's own upload controls, as a person's choice in the
 * file chooser would. Every platform's window gets this once, right after it was opened.
 */
export function attachNativeImageUpload<Commands extends PageCommands<Commands> = AnyCommands>(
  browser: PublishingWindow<Commands>,
  options: ImageUploadOptions,
): ImageUploadWindow<Commands> {
  if (!hasPlatformScope(options)) {
    throw new TypeError('Native image upload requires an explicit platform scope')
  }
  const {
    chooserTimeoutMs = 8000,
    commandTimeoutMs = 5000,
    cleanupTimeoutMs = 250,
    pickerGrantTimeoutMs = 2000,
  } = options
  const limits = { chooserTimeoutMs, commandTimeoutMs, cleanupTimeoutMs, pickerGrantTimeoutMs }
  const uploader = new ImageUploader(browser.window, { ...options, ...limits })

  return {
    ...browser,
    command: (name, ...input) =>
      uploader.underGrant(name, input[0], () => browser.command(name, ...input)),
    armImageUpload: (image) => uploader.arm(image),
    takeImageUpload: ({ openPicker } = {}) => uploader.take(openPicker),
    withImagePickerTrigger: (action, { rootSelector }) => uploader.trigger(action, rootSelector),
    discardImage: () => uploader.discard(),
    async retain(message, handoff) {
      await uploader.disarm()
      await browser.retain(message, handoff)
    },
    async dispose() {
      await uploader.disarm()
      await browser.dispose()
      if (browser.window.isDestroyed()) await uploader.release()
    },
  }
}

function hasPlatformScope({
  commandHosts,
  platformName,
  errorPrefix,
}: ImageUploadOptions): boolean {
  return (
    commandHosts.length > 0 &&
    commandHosts.every((host) => /^[a-z0-9.-]+$/u.test(host)) &&
    platformName !== '' &&
    /^[A-Z][A-Z0-9_]*$/u.test(errorPrefix)
  )
}
