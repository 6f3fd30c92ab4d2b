import type { BridgeReply } from '../../bridge/channel.ts'
import type { PlatformAuthAnswers, PlatformAuthFacet } from '../../bridge/platform-auth-channel.ts'
import type { Client } from './client.ts'

/** Asks the host about platform accounts as the console does. */
export async function askPlatformAuth<A extends keyof PlatformAuthAnswers>(
  client: Client,
  action: A,
  ...args: Parameters<PlatformAuthFacet[A]> extends [string, ...infer Rest] ? Rest : []
): Promise<PlatformAuthAnswers[A]> {
  const reply = await client.page<BridgeReply<PlatformAuthAnswers[A]>>(
    `vyrDesktop.auth.${action}(localStorage.getItem('vyr_token'), ...${JSON.stringify(args)})`,
  )
  if (!reply.ok) throw new Error(`${reply.code}: ${reply.message}`)
  return reply.data
}
