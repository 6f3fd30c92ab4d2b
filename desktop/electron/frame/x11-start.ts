import { spawn } from 'node:child_process'

/** What a start depends on. */
export type StartedProcess = Pick<NodeJS.Process, 'argv' | 'env' | 'execArgv' | 'execPath'>

/**
 * On Wayland every window that opens takes the keyboard from whoever works, and on X11 none does. The
 * runtime chooses before it reads any script, so the client starts anew. Answers whether it has.
 */
export function startOnX11(
  platform: string,
  { argv, env, execArgv, execPath }: StartedProcess = process,
  start: typeof spawn = spawn,
): boolean {
  // Whoever names a platform gets it, and the second start is never followed by a third.
  const isNamed = argv.some((argument) => argument.startsWith('--ozone-platform='))
  if (platform !== 'wayland' || isNamed || !env.DISPLAY) return false
  const args = [...argv.slice(1), '--ozone-platform=x11']
  // The program in an AppImage is gone with this process.
  const client = env.APPIMAGE
    ? start(env.APPIMAGE, args, { detached: true, stdio: 'inherit' })
    : start(execPath, [...execArgv, ...args], { detached: true, stdio: 'inherit' })
  client.on('error', () => {}) // it stays on Wayland
  return client.pid !== undefined
}
