/** Hosts that belong to no single platform or engine. */

/** Captcha and risk checks, with everything below them: allowed in every outside window. */
export const VERIFICATION_SERVICES = [
  'geetest.com',
  'geevisit.com',
  'captcha.qq.com',
  'captcha.gtimg.com',
  'captcha.qcloud.com',
  '007.qq.com',
  'dun.163.com',
  'dun.163yun.com',
  'cstaticdun.126.net',
  'captcha-open.aliyuncs.com',
  'cf.aliyun.com',
  'ynuf.aliapp.org',
  'fengkongcloud.com',
  'tongdun.net',
  'dingxiang-inc.com',
  'zijieapi.com',
  'recaptcha.net',
] as const

/** Shows its challenge in a frame at `/verify`, on any platform. */
export const CHALLENGE_FRAME_HOST = 'captcha.qq.com'

/** Asks the user to scan a QR code: a sign-in page on every platform. */
export const QR_LOGIN_HOST = 'open.weixin.qq.com'

/** Where platforms and engines keep their scripts; a failure report may fetch them, nothing else. */
export const STATIC_SCRIPT_DOMAINS = [
  'zhihu.com',
  'zhimg.com',
  'sohu.com',
  'itc.cn',
  '163.com',
  '126.net',
  'xiaohongshu.com',
  'xhscdn.com',
  'ctrip.com',
  'c-ctrip.com',
  'tripcdn.com',
  'toutiao.com',
  'toutiaostatic.com',
  'pstatp.com',
  'bytescm.com',
  'bytegoofy.com',
  'douyin.com',
  'douyinstatic.com',
  'baidu.com',
  'bdstatic.com',
  'bdimg.com',
  'dayu.com',
  'uc.cn',
  'alicdn.com',
  'qq.com',
  'gtimg.com',
  'bilibili.com',
  'hdslb.com',
  'csdn.net',
  'csdnimg.cn',
  'deepseek.com',
  'doubao.com',
  'qianwen.com',
  'qwen.ai',
  'tongyi.com',
  'tencent.com',
] as const
