import { vi } from 'vitest'
import { monitorFacet } from '#bridge/monitor-channel.ts'
import type { EngineLoginSnapshot } from '#bridge/monitor-snapshots.ts'
import { monitorTrainingFacet } from '#bridge/monitor-training-channel.ts'

type HostRequest = Record<string, unknown>

/** A host that answers each action as the test says; an `Error` is its refusal. Gives the requests. */
export function fakeHost(answers: Record<string, (request: HostRequest) => unknown>) {
  const requests: HostRequest[] = []
  const send = async (request: HostRequest) => {
    requests.push(request)
    const data = (await answers[String(request.action)]?.(request)) ?? null
    if (data instanceof Error) return { ok: false, code: data.cause, message: data.message }
    return { ok: true, data }
  }
  vi.stubGlobal('vyrDesktop', {
    protocolVersion: 1,
    capabilities: { platformAuth: false, credentials: false, monitoring: true, publishing: false },
    monitor: monitorFacet(send),
    monitorTraining: monitorTrainingFacet(send),
  })
  return (action: string) => requests.filter((request) => request.action === action)
}

export function engineLogin(
  engine: EngineLoginSnapshot['engine'],
  more: Partial<EngineLoginSnapshot> = {},
): EngineLoginSnapshot {
  const time = '2026-03-01T00:00:00.000Z'
  return {
    engine,
    status: 'ready',
    message: '登录可用',
    code: '',
    savedAt: time,
    checkedAt: time,
    lastSuccessAt: time,
    authExpiresAt: '',
    canFocus: false,
    canConfirm: false,
    ...more,
  }
}
