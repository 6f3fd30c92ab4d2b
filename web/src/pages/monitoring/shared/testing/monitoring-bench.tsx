import type { ReactNode } from 'react'
import { MemoryRouter, Route, Routes } from 'react-router'
import { onTestFinished, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page } from 'vitest/browser'
import type { EngineLoginSnapshot } from '#bridge/monitor-snapshots.ts'
import { monitorFacet } from '#bridge/monitor-channel.ts'
import { monitorTrainingFacet } from '#bridge/monitor-training-channel.ts'
import { useStandIn as standIn } from '../../../../api/testing/stand-in.ts'
import { clearSession } from '../../../../session/session-store.ts'

export const button = (name: string) => page.getByRole('button', { name, exact: true })

/** The service's stand-in with a signed-in account, and every request that it gets from then on. */
export async function serviceFor(account: 'user' | 'shop' | 'client' | 'agent') {
  const requests: Request[] = []
  const service = standIn({ onRequest: (request) => requests.push(request) })
  await service.signIn(account)
  onTestFinished(() => {
    vi.unstubAllGlobals()
    clearSession()
  })
  const sent = (ending: string) =>
    requests.filter(({ method, url }) => `${method} ${url}`.match(`${ending}$`))
  return { ...service, sent }
}

export function openPage(element: ReactNode, route = '/', address = route) {
  return render(
    <MemoryRouter initialEntries={[address]}>
      <Routes>
        <Route path={route} element={element} />
      </Routes>
    </MemoryRouter>,
  )
}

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
