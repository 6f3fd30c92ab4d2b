import type { Failure } from '../kit/adapter-run.ts'
import type { StagedTexts } from '../kit/staged/staged-platform.ts'

export const WECHAT_MP_TEXTS = {
  editorNotFound: '未找到微信公众号标题和正文，请检查登录或页面变化',
  editorAmbiguous: '发现多个公众号标题或正文区域，未填写任何内容',
  firstGuard: '未能建立公众号发布核对，请关闭窗口重试',
  clearRefused: '公众号草稿未能清空，未继续填写',
  draftNotEmpty: '公众号草稿仍在恢复旧内容，未继续填写',
  fillRefused: '公众号编辑器未接受标题或正文',
  contentDiffers: '公众号标题或正文与快照不一致，未进入发布确认',
  notDeclared: '未找到公众号“内容由AI生成”声明',
  secondGuard: '公众号页面已变化，未能完成发布核对',
  submissionAuthRequired: '未获得有效提交授权，未点击公众号发布按钮',
  finalGuard: '公众号页面已变化，未允许正式提交',
  submitAmbiguous: '发现多个公众号发布按钮，未自动点击',
  submitTargetUnavailable: '公众号发布目标已变化，未重试点击',
  reviewRejected: '公众号本篇审核未通过或已撤回，请查看平台原因；不会重复发表',
  publicationUnconfirmed:
    '尚未核对到标题和正文一致的公众号公开文章；平台待审核或提交结果不明时不会记为发布成功',
  timeout: '公众号操作等待已超时，请核对平台结果后处理任务',
  stopped: '本机执行已停止，请核对公众号草稿和发布结果',
} satisfies StagedTexts

export const NO_SESSION = '未取得公众号当前会话，请先在账号授权中刷新登录，再重试本任务'

export const FAILURES = {
  sessionNotSaved: [
    'SESSION_NOT_SAVED',
    '公众号登录状态仍在变化，未保存本次登录；窗口已保留，请等待页面稳定后继续',
  ],
  formatLost: ['FORMAT_MISMATCH', '公众号未保留原文段落或格式，已保留草稿，请勿直接发表'],
  contentDiffers: ['CONTENT_MISMATCH', WECHAT_MP_TEXTS.contentDiffers],
  noImageEntry: ['IMAGE_UPLOAD_UNSUPPORTED', '未找到唯一的公众号正文图片入口，未上传图片'],
  fileNotDelivered: ['IMAGE_UPLOAD_UNSUPPORTED', '公众号正文图片入口未接受原生文件上传'],
  severalUploads: ['IMAGE_UPLOAD_AMBIGUOUS', '公众号上传结果不唯一，未选择图片'],
  imagesChanged: ['IMAGE_IDENTITY_CHANGED', '公众号已上传配图的身份或顺序发生变化，未继续提交'],
  imageNotPlaced: ['IMAGE_UPLOAD_FAILED', '公众号配图未在正文中上传完成，请检查平台草稿'],
  severalCovers: ['COVER_UNSUPPORTED', '公众号封面选项不唯一，未选择封面'],
  noCoverEntry: ['COVER_UNSUPPORTED', '未找到公众号封面入口'],
  coverNotShown: ['COVER_UNSUPPORTED', '未从本次正文配图读回公众号封面'],
  severalAiOptions: [
    'AI_DECLARATION_UNSUPPORTED',
    '发现多个公众号创作来源选项，未声明内容由AI生成',
  ],
  notDeclared: ['AI_DECLARATION_UNSUPPORTED', WECHAT_MP_TEXTS.notDeclared],
  sourceAskedAgain: [
    'CREATION_SOURCE_NOT_PERSISTED',
    '公众号反复要求创作来源声明，刚才的选择未保留，请检查当前页面',
  ],
  severalSources: ['CREATION_SOURCE_UNSUPPORTED', '公众号创作来源选项不唯一，请在保留窗口核对声明'],
  sourceNotDeclared: [
    'CREATION_SOURCE_UNSUPPORTED',
    '公众号创作来源声明尚未完成，请在保留窗口选择与文章相符的来源后继续',
  ],
  notResumed: [
    'CREATION_SOURCE_SEQUENCE_CHANGED',
    '公众号来源声明已处理，但原发表步骤发生变化，请核对保留窗口',
  ],
  statementChanged: ['DECLARATION_TARGET_CHANGED', '公众号发布声明入口已变化，请在保留窗口确认'],
  unknownResultStep: ['RESULT_TARGET_CHANGED', '公众号结果导航无法识别，请核对平台结果'],
  rejected: ['PLATFORM_REVIEW_REJECTED', WECHAT_MP_TEXTS.reviewRejected],
  foreignPost: ['REVIEW_REQUIRED', '未确认此文章来自当前发布流程，请核对平台结果'],
  neverMatched: [
    'PUBLICATION_UNCONFIRMED',
    '已取得公众号公开文章地址，完整内容核验暂未通过。本次结果保留待核对，其他任务继续执行；请使用“继续核验”，不要重新发表',
  ],
} as const satisfies Record<string, Failure>
