import { call } from './call.ts'

/** A click on something that carries an operation label. */
export interface DesktopClick {
  label: string
  pathname: string
  eventId: string
}

export const logs = {
  recordDesktopClick: (click: DesktopClick) =>
    call('POST', '/operation-logs/desktop-click', { body: click }),
}
