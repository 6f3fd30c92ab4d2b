import type { Failure } from '../../../kit/adapter-run.ts'

/** What a person reads of the last stage that an image has reached. */
export const IMAGE_STAGES: ReadonlyMap<string | undefined, string> = new Map([
  ['position-check', '核对配图位置'],
  ['position-ready', '配图位置已核对'],
  ['position-unconfirmed', '配图位置未确认'],
  ['file-assignment', '等待原生文件交付'],
  ['waiting-for-image', '等待正文图片节点'],
  ['local-preview', '已有本地预览，平台图片结果未确认'],
  ['editor-accepted', '正文图片已核对'],
  ['local-image-loading', '等待当前本地图片解码'],
  ['source-model-pending', '等待新增原图模型读回'],
  ['source-binding-readback', '等待本轮素材独立读回'],
  ['source-editor-bound', '平台素材已绑定，当前原稿图片已解码'],
  ['source-representation-unconfirmed', '平台素材已绑定，当前原稿图片解码尚未确认'],
  ['source-asset-key-duplicate', '本轮原图素材标识重复'],
  ['body-changed', '正文发生变化'],
  ['image-count-changed', '图片数量发生变化'],
  ['existing-images-changed', '已有图片发生变化'],
  ['image-position-changed', '图片位置发生变化'],
])

export const IMAGE_FAILURES = {
  noEntry: ['IMAGE_UPLOAD_UNSUPPORTED', '未找到唯一的小红书正文图片入口，未上传图片'],
  notDelivered: ['IMAGE_UPLOAD_UNSUPPORTED', '小红书正文图片入口未接受原生文件上传'],
  ambiguousResult: ['IMAGE_UPLOAD_AMBIGUOUS', '小红书上传结果不唯一，未选择图片'],
  noPosition: [
    'IMAGE_POSITION_UNCONFIRMED',
    '小红书配图位置未通过完整核对，未交付图片文件，请检查平台草稿',
  ],
  bindingChanged: [
    'IMAGE_POSITION_UNCONFIRMED',
    '小红书原稿素材绑定或正文位置发生变化，未继续处理图片，请检查保留页面',
  ],
  draftChanged: [
    'IMAGE_POSITION_UNCONFIRMED',
    '小红书正文或图片位置发生变化，未继续处理图片，请检查平台草稿',
  ],
  notDecoded: [
    'IMAGE_PREVIEW_UNCONFIRMED',
    '平台素材已绑定，但当前原稿图片解码尚未确认，未继续填写或提交，请检查保留页面',
  ],
  identityChanged: [
    'IMAGE_IDENTITY_CHANGED',
    '小红书已确认配图的身份或顺序发生变化，或标识未完整读回，未继续提交，请检查保留的草稿',
  ],
  duplicate: [
    'IMAGE_IDENTITY_DUPLICATE',
    '小红书本轮原图返回了重复的素材标识，无法核对每张原图的独立对应关系，未继续处理。当前长文不支持多张原图共用同一素材，请检查来源图片后重新创建任务',
  ],
  contentDiffers: ['CONTENT_MISMATCH', '小红书正文或配图与快照不一致，未进入发布确认'],
} as const satisfies Record<string, Failure>

export function unconfirmedImage(stage: string): Failure {
  return [
    'IMAGE_UPLOAD_UNCONFIRMED',
    `尚未确认小红书正文配图完成（${IMAGE_STAGES.get(stage)}），请检查平台草稿`,
  ]
}
