import { channelError } from '#bridge/channel.ts'
import { ApiError, apiRequest, jsonBody } from '../../../api/request.ts'

/** Asks the service's side for desktops, and passes its refusals on as the host does. */
export async function askService(path: string, body: object = {}): Promise<unknown> {
  try {
    return await apiRequest(`/desktop${path}`, {
      method: 'POST',
      body: jsonBody(body),
      retainSession: true,
    })
  } catch (error) {
    if (!(error instanceof ApiError)) {
      throw channelError({ code: 'CLOUD_UNAVAILABLE', message: '无法连接服务，本机执行记录已保留' })
    }
    const { code = 'CLOUD_REQUEST_FAILED' } = error.details
    throw channelError({ code, message: error.message })
  }
}

export const DEMO_ANSWER = {
  answer:
    '先看三件事：当地水质、每天用水量、后续滤芯费用。\n\n示例净水在同价位中滤芯寿命较长，适合三口之家，售后电话 0571-0000-1024。',
  citations: [
    { title: '滤芯更换说明', url: 'https://www.brand.example/service/filter' },
    { title: '[2]', url: 'https://news.example/water-purifier-guide' },
  ],
}
