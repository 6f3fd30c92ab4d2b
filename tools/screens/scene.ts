import type { Page } from 'playwright-core'
import type { DemoService } from '../../service/app.ts'

/** One state of one page. Each scene has a service of its own, so it may change whatever it likes. */
export interface Scene {
  /** With its query, if it has one. */
  path: string
  /** A demo account. Unless given, the first that may open the page. */
  as?: 'user' | 'client' | 'shop' | 'agent' | 'partner' | 'platform' | 'nobody'
  /** Whether the demo bridge stands in for the desktop host. Unless given, only for `client`. */
  bridge?: boolean
  /** Before the page opens: changes `service.store`, adds `service.faults`. */
  arrange?: (service: DemoService) => unknown
  /** Once the page has loaded: clicks, types, hovers. It runs anew for each theme and size. */
  act?: (page: Page, service: DemoService) => Promise<unknown>
  /** The whole length of the page, not only what the window shows. */
  whole?: boolean
}

/** What a file in `scenes/` exports as `scenes`. Pictures are named FILE-KEY-WIDTH-THEME.png. */
export type Scenes = Record<string, Scene>

/** Clicks the first button whose name holds this. */
export function press(page: Page, name: string | RegExp): Promise<void> {
  return page.getByRole('button', { name }).first().click()
}

/** Clicks the first button of exactly this name. */
export function pressExactly(page: Page, name: string): Promise<void> {
  return page.getByRole('button', { name, exact: true }).first().click()
}

/** As `act`: presses the buttons of exactly these names, one after the other. */
export function pressing(...names: string[]) {
  return async (page: Page) => {
    for (const name of names) await pressExactly(page, name)
  }
}

type Route = Parameters<DemoService['faults']['add']>[0]

/** As `arrange`: the route is never answered. */
export function loading(route: Route) {
  return ({ faults }: DemoService) => faults.add(route, { kind: 'silent' }, Infinity)
}

/** As `arrange`: the route is refused. */
export function failing(route: Route) {
  return ({ faults }: DemoService) => faults.add(route, { kind: 'refused', status: 503 }, Infinity)
}

/** As `arrange`: the route answers with this, for states that the store can't easily be put in. */
export function answering(route: Route, reply: unknown) {
  return ({ faults }: DemoService) =>
    faults.add(route, { kind: 'garbled', text: JSON.stringify(reply) }, Infinity)
}
