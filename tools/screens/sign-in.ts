import type { DemoService } from '../../service/app.ts'

export interface Login {
  token: string
  user: unknown
}

export async function signIn(service: DemoService, username: string): Promise<Login> {
  const path = username === 'client' ? '/api/client-auth/login' : '/api/auth/login'
  const reply = await service.fetch(path, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ username, password: 'vyr-demo', desktopDeviceId: 'screens' }),
  })
  if (!reply.ok) throw new Error(`${username} can't sign in: ${await reply.text()}`)
  return (await reply.json()) as Login
}
