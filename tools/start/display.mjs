import { connect } from 'node:net'
import { resolve } from 'node:path'

/** Why no window can be shown, or undefined where one can. */
export async function findDisplayProblem() {
  if (process.platform !== 'linux') return undefined
  const { DISPLAY: x11, WAYLAND_DISPLAY: wayland, XDG_RUNTIME_DIR: sockets = '' } = process.env
  if (!x11 && !wayland) return 'There is no display'
  const places = [...(wayland ? [{ path: resolve(sockets, wayland) }] : []), ...x11Places(x11)]
  if ((await Promise.all(places.map(answers))).includes(true)) return undefined
  return `The display ${x11 || wayland} does not answer`
}

/** @returns {import('node:net').NetConnectOpts[]} */
function x11Places(display = '') {
  const [, host, number] = /^(.*):(\d+)(?:\.\d+)?$/u.exec(display) ?? []
  if (number === undefined) return []
  if (host && host !== 'unix') return [{ host, port: 6000 + Number(number) }]
  const path = `/tmp/.X11-unix/X${number}`
  return [{ path }, { path: `\0${path}` }]
}

/** @param {import('node:net').NetConnectOpts} place
 * @returns {Promise<boolean>} */
function answers(place) {
  return new Promise((settle) => {
    const socket = connect({ ...place, timeout: 3000 })
    for (const event of ['connect', 'error', 'timeout']) {
      socket.once(event, () => {
        socket.destroy()
        settle(event === 'connect')
      })
    }
  })
}
