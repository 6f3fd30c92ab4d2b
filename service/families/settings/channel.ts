import { Refusal, type ServiceContext } from '../../http.ts'
import { caller } from '../../sessions.ts'

/** Whose model and storage the caller works with: a partner without its own has its agent's. */
export function channelOf(c: ServiceContext, purpose: 'read' | 'write' = 'read') {
  const { id, role, independentModel, agentId = '' } = caller(c, 'platform', 'agent', 'partner')
  const writable = role !== 'partner' || independentModel === true
  if (purpose === 'write' && !writable) throw new Refusal(403, '当前账号继承代理商的配置，不能修改')
  return { ownerId: writable ? id : agentId, writable }
}
