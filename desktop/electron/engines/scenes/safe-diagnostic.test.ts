import { expect, test } from 'vitest'
import { safeMonitorDiagnostic } from './safe-diagnostic.ts'

test('only what is known to be harmless passes, and passes again unchanged', () => {
  const scripts = {
    platformKey: 'qwen',
    contract: 1,
    source: 'pack',
    sequence: 2,
    sha256: 'a'.repeat(64),
  }
  const kept = {
    engine: 'qwen',
    runId: crypto.randomUUID().toUpperCase(),
    pollCount: 3,
    challenge: false,
  }
  const safe = safeMonitorDiagnostic({
    ...kept,
    url: 'https://www.qianwen.com/chat/1?ticket=secret#a',
    requestedOrigin: 'https://login.aliyun.com/path',
    monitorScripts: { ...scripts, proof: 'b'.repeat(64) },
    recoveryUrl: 'https://elsewhere.example/',
    jobId: '问题',
    answerCount: 1.5,
    streaming: 'true',
    networkCode: 'ENGINE_CHECK_FAILED',
    answers: ['回答'],
  })
  expect(safe).toEqual({
    ...kept,
    url: 'https://www.qianwen.com/chat/1',
    requestedOrigin: 'https://login.aliyun.com',
    monitorScripts: scripts,
  })
  expect(safeMonitorDiagnostic(safe!)).toEqual(safe)
  expect(safeMonitorDiagnostic({ engine: 'doubao', monitorScripts: scripts })).toEqual({
    engine: 'doubao',
  })
  expect(safeMonitorDiagnostic({ pollCount: 3 })).toBeNull()
})
