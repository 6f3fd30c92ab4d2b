import { DOUYIN_SESSION } from '../../accounts/login-rules/login-cookies.ts'
import { DOUYIN_EDITOR } from '../../accounts/login-rules/platform-editors.ts'
import { DOUYIN } from '../../core/settings/platforms.ts'
import type { LoadedImage } from '../../publishing/content/prepared-content.ts'
import { openEditorWindow, type EditorWindow } from '../kit/platform-window.ts'
import { probePublicPage, type ProbeOptions } from '../kit/public-probe.ts'
import type { PlatformWindowInput } from '../kit/run-adapter.ts'
import type { DouyinMusic } from './content/douyin-claim.ts'
import { DOUYIN_VIDEO_EDITOR, publicDouyinUrl } from './douyin-addresses.ts'
import {
  DOUYIN_TRAITS,
  kindLabel,
  type DouyinCommands,
  type MediaKind,
  type OfKind,
  type WorkFields,
} from './douyin-commands.ts'
import douyinEditorCommand from './page/douyin-editor.page.ts?page'
import { deliverViaNativeChooser, type ChooserEntry } from './window/douyin-chooser.ts'
import { applyCover } from './window/douyin-cover-steps.ts'
import { Hands } from './window/douyin-hands.ts'
import { applyMusic } from './window/douyin-music-steps.ts'
import { typeFields, type TypingResult } from './window/douyin-typing.ts'
import { WindowFiles } from './window/douyin-window-files.ts'
import { DouyinCreatorObserver } from './works/douyin-creator-observer.ts'

const HOSTS: readonly string[] = [DOUYIN.creatorHost, DOUYIN.workHost]

export const DOUYIN_PAGES = {
  platformKey: 'douyin',
  name: kindLabel('image'),
  errorPrefix: 'DYC',
  commandFunction: douyinEditorCommand,
  commands: DOUYIN_TRAITS,
  commandHosts: HOSTS,
  guardsReloadedEditor: true,
  assisted: {
    inspection: () => ({ formReady: true }),
    uploadEntry: {
      uploadPath: DOUYIN.uploadPath,
      formPath: '/creator-micro/content/post/',
      commands: ['douyin-upload-target', 'douyin-video-upload-target'],
    },
    readsDeclarationFirst: true,
  },
} as const

const ENTRIES = {
  images: {
    target: 'douyin-upload-target',
    setupCode: 'IMAGE_CHOOSER_SETUP_FAILED',
    unavailableCode: 'IMAGE_INPUT_UNAVAILABLE',
    message: '未找到唯一的抖音图文原生图片上传入口，未继续填写',
  },
  video: {
    target: 'douyin-video-upload-target',
    setupCode: 'VIDEO_CHOOSER_SETUP_FAILED',
    unavailableCode: 'VIDEO_INPUT_UNAVAILABLE',
    message: '未找到唯一的抖音视频原生上传入口，未继续填写',
  },
  cover: {
    target: 'douyin-cover-upload-target',
    setupCode: 'COVER_UPLOAD_FAILED',
    unavailableCode: 'COVER_UPLOAD_FAILED',
    message: '未能在抖音封面弹窗中上传自定义封面图片',
  },
} as const satisfies Record<string, ChooserEntry>

/** The window of one note or one video: it loads that kind's upload, and names it in every command. */
export interface DouyinWindow extends EditorWindow<DouyinCommands> {
  /** The folder goes when the window does. */
  registerTempDir(folder: string): void
  /** All at once and in order. Whether the platform took them, only the page tells. */
  uploadDouyinImages(images: readonly LoadedImage[]): Promise<void>
  uploadDouyinVideo(videoFile: { path: string }): Promise<void>
  applyDouyinCover(image: LoadedImage): Promise<void>
  applyDouyinMusic(music: DouyinMusic): Promise<void>
  writeDouyinFields(fields: WorkFields): Promise<TypingResult>
  readDouyinCreatorWork: DouyinCreatorObserver['match']
  /** The page has sent the work, and was not refused. */
  hasSentWork(): boolean
  /** Has somebody told as soon as the page sends it. */
  onWorkSent(listener: () => void): void
  /** Its session holds a login. The platform may have ended it all the same. */
  authenticated(): Promise<boolean>
}

export async function createDouyinPublishingWindow(
  input: PlatformWindowInput & { mediaKind: MediaKind },
): Promise<DouyinWindow> {
  const { mediaKind, signal, imageChooserTimeoutMs } = input
  const editor = await openEditorWindow<DouyinCommands>(input, {
    ...DOUYIN_PAGES,
    name: kindLabel(mediaKind),
    editorUrl: mediaKind === 'video' ? DOUYIN_VIDEO_EDITOR : DOUYIN_EDITOR,
    inspectInput: { mediaKind },
    gates: ({ hostname }) => HOSTS.includes(hostname),
  })
  const observer = new DouyinCreatorObserver(editor.window.webContents)
  const ofWork = ([given]: readonly (object | undefined)[]) =>
    [{ mediaKind, isWorkSent: observer.isWorkSent, ...given }] as never
  const browser: EditorWindow<DouyinCommands> = {
    ...editor,
    command: (name, ...given) => editor.command(name, ...ofWork(given)),
    clickCommand: (name, ...given) => editor.clickCommand(name, ...ofWork(given)),
  }
  const files = new WindowFiles(browser.window)
  const hands = new Hands(browser, signal)
  const deliver = (entry: ChooserEntry, paths: readonly string[]) =>
    deliverViaNativeChooser(hands, entry, paths, imageChooserTimeoutMs)

  return {
    ...browser,
    registerTempDir: (folder) => files.adopt(folder),
    uploadDouyinImages: async (images) =>
      deliver(ENTRIES.images, await files.write('batch', images)),
    uploadDouyinVideo: ({ path }) => deliver(ENTRIES.video, [path]),
    async applyDouyinCover(image) {
      const paths = await files.write('cover', [image])
      await applyCover(hands, () => deliver(ENTRIES.cover, paths))
    },
    applyDouyinMusic: (music) => applyMusic(hands, music),
    writeDouyinFields: (fields) => typeFields(hands, fields),
    readDouyinCreatorWork: (expected) => observer.match(expected),
    hasSentWork: () => observer.isWorkSent,
    onWorkSent: (listener) => void (observer.onWorkSent = listener),
    authenticated: () => browser.hasCookies([DOUYIN_SESSION], { domain: DOUYIN.loginDomains[0] }),
    async dispose() {
      observer.dispose()
      await browser.dispose().finally(() => files.removeIfGone())
    },
  }
}

export function probeDouyinPublic({ url, ...options }: ProbeOptions & { url: string }) {
  const { mediaKind }: OfKind = options.spec
  return probePublicPage(
    {
      ...DOUYIN_PAGES,
      name: `${kindLabel(mediaKind)} · 核对已提交作品`,
      commandHosts: [DOUYIN.workHost],
      canonical: (address) => publicDouyinUrl(address, mediaKind),
    },
    url,
    options,
  )
}
