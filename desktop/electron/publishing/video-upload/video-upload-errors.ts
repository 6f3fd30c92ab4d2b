/*
 * Holds the failures of a video upload by key, each with a code for the reply and a text for the
 * user, and makes of them the function whose errors the bridge and the target parser throw.
 */
import { failuresFrom } from '../../core/failure-table.ts'

/**
 * Keys may share a code: `session` and `mode` differ in their text alone. The limits in the text
 * of `size` are written out, so they must change along with those that the bridge checks.
 */
const FAILURES = {
  operationId: ['INVALID_REQUEST', '视频上传操作标识无效'],
  action: ['INVALID_REQUEST', '不支持的视频上传动作'],
  duplicate: ['DUPLICATE_OPERATION', '视频正在上传中，请勿重复提交'],
  size: ['VIDEO_SIZE_INVALID', '单个视频大小须在 1 B 到 500 MiB 之间'],
  session: ['INVALID_UPLOAD_TARGET', '视频上传会话参数无效'],
  contentType: ['VIDEO_UNSUPPORTED_MIME', '仅支持 MP4 或 WebM 视频上传'],
  storageAddress: ['INVALID_UPLOAD_TARGET', '云端视频直传地址无效'],
  untrustedStorage: ['INVALID_UPLOAD_TARGET', '云端视频直传签名地址不受信任'],
  token: ['SESSION_EXPIRED', '请重新登录客户端后再上传视频'],
  servicePath: ['INVALID_UPLOAD_TARGET', '本地视频上传接口路径无效'],
  mode: ['INVALID_UPLOAD_TARGET', '不支持的视频上传模式'],
  fileGone: ['VIDEO_FILE_UNREADABLE', '无法读取所选本地视频文件，请确认文件未被移动或删除'],
  fileChanged: ['VIDEO_SIZE_MISMATCH', '本地视频文件大小已变化，请重新选择文件后上传'],
  noSource: ['VIDEO_FILE_PATH_MISSING', '无法获取本地视频文件路径，请重新选择视频文件'],
  readBroke: ['VIDEO_FILE_UNREADABLE', '读取本地视频文件时中断，请重试'],
  storageConnection: ['UPLOAD_NETWORK_ERROR', '直传视频到云端存储失败，请检查网络连接或稍后重试'],
  serviceConnection: ['UPLOAD_NETWORK_ERROR', '视频上传网络中断，请重试'],
  timeout: ['UPLOAD_TIMEOUT', '视频上传超时，请检查网络连接后重试'],
  cancelled: ['ABORTED', '视频上传已取消'],
} as const

export const videoUploadError = failuresFrom(FAILURES)
