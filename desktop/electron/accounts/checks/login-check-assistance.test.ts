import { expect, test, vi } from 'vitest'
import { createDemoService } from '../../../../service/app.ts'
import { seedAccounts } from '../../../../service/seed/accounts.ts'
import { signIn } from '../../../../service/testing.ts'
import { loginCheckAssistance } from './login-check-assistance.ts'

async function assistance(onDiagnostic: (event: object) => void = () => {}) {
  const service = createDemoService({ seed: seedAccounts })
  const { token } = await signIn(service, 'client')
  const command = { ownerId: 'owner', token, commandId: 'command' }
  const options = { apiBase: 'https://service.example', fetch: service.fetch, onDiagnostic }
  return { service, ...loginCheckAssistance(options, command)! }
}

test("the service's advice arrives, and so does the code by which it ends the questions", async () => {
  const { service, aiAssistRequest, aiAssistTaskId: taskId } = await assistance()
  const page = { schema: 1, channel: 'probe', targetKey: 'csdn', taskId, page: {}, nodes: [] }
  expect(await aiAssistRequest!(page)).toMatchObject({ verdict: 'uncertain' })
  service.store.assistance.policy.probeEnabled = false
  await expect(aiAssistRequest!(page)).rejects.toMatchObject({
    status: 503,
    code: 'AI_ASSIST_DISABLED',
  })
})

test('what became of the advice is told with its owner and its command', async () => {
  const onDiagnostic = vi.fn<(event: object) => void>()
  const { onAiAssistTelemetry } = await assistance(onDiagnostic)
  onAiAssistTelemetry!({ code: 'AI_FALLBACK_FAILED', details: { aiStage: 'dismiss-modal' } })
  expect(onDiagnostic).toHaveBeenCalledWith({
    code: 'AI_FALLBACK_FAILED',
    ownerId: 'owner',
    details: { aiStage: 'dismiss-modal', commandId: 'command' },
  })
})
