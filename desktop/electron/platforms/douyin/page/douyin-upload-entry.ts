/** The page before the form, on which the files are chosen. */
import { all, innermost, isLeaf, only } from '../../../page/elements.ts'
import type { PickerAnswer, UploadOffer } from '../../kit/common-commands.ts'
import { BUTTONS, clickOnly } from '../../kit/page/controls.ts'
import { answerUploadOffer, isUploadId } from '../../kit/page/images.ts'
import type { MediaKind, OfKind, TargetAnswer } from '../douyin-commands.ts'
import { findForm } from './douyin-fields.ts'
import { actionTarget, classWith, DIALOG, find, MODAL, SHEET_CONTENT } from './douyin-search.ts'

const NAMES_IMAGES = /image|png|jpe?g|webp|bmp|tif/iu
const NAMES_VIDEOS = /video|mp4|webm|mov|avi|mkv|flv/iu
const ZONES = `.bcc-upload-wrapper,${classWith('container-drag')}`
const WRAPPERS = `${ZONES},.semi-upload`

const ENTRIES = {
  image: {
    tabs: ['发布图文', '图文', '上传图文'],
    buttons: ['上传图文', '上传图片', '点击上传', '选择图片'],
    zones: ZONES,
    zoneText: /上传图文|点击上传|拖拽/u,
    wrappers: `${WRAPPERS},${classWith('image-upload', 'upload-image', 'img-upload')}`,
  },
  video: {
    tabs: ['发布视频', '高清发布', '上传视频', '视频'],
    buttons: ['上传视频', '高清发布', '点击上传', '选择视频'],
    zones: `${ZONES},${classWith('upload-btn')}`,
    zoneText: /上传视频|点击上传|拖拽/u,
    wrappers: `${WRAPPERS},${classWith('video-upload', 'upload-btn')},div[class*="container"]`,
  },
}

export function kindOf({ mediaKind }: OfKind): MediaKind {
  return mediaKind === 'video' ? 'video' : 'image'
}

/** The inputs that may take the task's files. They are never visible. */
export function fileInputs(kind: MediaKind): HTMLInputElement[] {
  return kind === 'video' ? videoInputs() : imageInputs()
}

export function openKindTab(input: OfKind): { opened: boolean; ready?: boolean } {
  const kind = kindOf(input)
  if (findForm() || only(fileInputs(kind))) return { opened: false, ready: true }
  const tabs = find(`[role="tab"],${BUTTONS},a,div,span`, { labels: ENTRIES[kind].tabs })
  return { opened: clickOnly(tabs.filter(isLeaf)) }
}

export function uploadTarget(kind: MediaKind, action: string): TargetAnswer {
  if (!only(fileInputs(kind)) || findForm()) return { ready: false, reason: 'not-on-upload-entry' }
  const entry = ENTRIES[kind]
  const buttons = find(BUTTONS, { labels: entry.buttons }).filter(isNotDisabled)
  const zones = innermost(find(entry.zones, { saying: entry.zoneText }))
  const control = only(buttons) ?? only(zones)
  if (control) return actionTarget(control, action)
  return { ready: false, reason: buttons.length + zones.length > 0 ? 'ambiguous' : 'missing' }
}

export function offerImageInput(offer: UploadOffer): PickerAnswer {
  if (!isUploadId(offer.uploadId)) return { inputReady: false }
  const labels = [...ENTRIES.image.buttons, '添加图片']
  const entries = find(`${BUTTONS},label,div`, { labels }).filter(isNotDisabled)
  return answerUploadOffer(offer, { inputs: imageInputs(), entries })
}

function imageInputs(): HTMLInputElement[] {
  const inputs = usableInputs(`${MODAL},${DIALOG}`).filter(
    ({ accept }) => !/^video\//iu.test(accept),
  )
  const named = inputs.filter(({ accept }) => NAMES_IMAGES.test(accept))
  return preferWrapped(named.length > 0 ? named : inputs, 'image')
}

function videoInputs(): HTMLInputElement[] {
  const inputs = usableInputs(`${MODAL},${DIALOG},${SHEET_CONTENT}`).filter(
    ({ accept }) => NAMES_VIDEOS.test(accept) || !NAMES_IMAGES.test(accept),
  )
  const named = inputs.filter(({ accept }) => NAMES_VIDEOS.test(accept))
  const likely = named.length > 0 ? named : inputs.filter((one) => one.matches('.upload-btn-input'))
  if (likely.length > 0) return preferWrapped(likely, 'video')
  return inputs.length === 1 ? inputs : []
}

function usableInputs(outside: string): HTMLInputElement[] {
  return all<HTMLInputElement>(document, 'input[type="file"]').filter(
    (input) => !input.disabled && !input.parentElement?.closest(`[hidden],${outside}`),
  )
}

function preferWrapped(inputs: HTMLInputElement[], kind: MediaKind): HTMLInputElement[] {
  const wrapped = inputs.filter((input) => input.parentElement?.closest(ENTRIES[kind].wrappers))
  return wrapped.length === 1 ? wrapped : inputs
}

function isNotDisabled(control: HTMLElement): boolean {
  return !control.matches(':disabled')
}
