/**
 * The hosts of the AI answer engines, named as in the platforms' table. `chatHosts` show the chat
 * page; `startAddress` is where a question begins.
 */

export const DEEPSEEK = {
  startAddress: 'https://chat.deepseek.com/',
  chatHosts: ['chat.deepseek.com'],
  loginDomains: ['deepseek.com'],
} as const

export const DOUBAO = {
  startAddress: 'https://www.doubao.com/chat/',
  chatHosts: ['www.doubao.com'],
  loginDomains: ['doubao.com', 'open.douyin.com'],
} as const

export const QWEN = {
  startAddress: 'https://www.qianwen.com/',
  chatHosts: ['tongyi.aliyun.com', 'www.qianwen.com', 'chat.qwen.ai'],
  loginDomains: ['aliyun.com', 'qianwen.com', 'qwen.ai', 'passport.alibaba.com'],
  sessionApiHost: 'api.qianwen.com',
} as const

export const ERNIE = {
  startAddress: 'https://chat.baidu.com/',
  chatHosts: ['chat.baidu.com', 'wenxin.baidu.com', 'yiyan.baidu.com', 'ernie.baidu.com'],
  loginDomains: ['baidu.com'],
  accountHost: 'passport.baidu.com',
} as const

export const YUANBAO = {
  startAddress: 'https://yuanbao.tencent.com/chat/',
  chatHosts: ['yuanbao.tencent.com'],
  loginDomains: ['yuanbao.tencent.com', 'qq.com'],
  /** Only its domain cookies count. */
  parentCookieDomain: 'tencent.com',
} as const
