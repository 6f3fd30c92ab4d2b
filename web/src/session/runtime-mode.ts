import { isRecord, oneOf } from '#bridge/shapes.ts'
import { isBoolean, recordOf, type Shape } from '../contracts/readers.ts'
import { desktopBridge } from './bridge.ts'

/** Key of the stored mode, and the query parameter that chooses one. */
const MODE_KEY = 'vyr_runtime'

const isMode = oneOf(['web', 'desktop'])
type Mode = 'web' | 'desktop'

const CAPABILITIES = {
  platformAuth: isBoolean,
  credentials: isBoolean,
  monitoring: isBoolean,
  publishing: isBoolean,
}
/** What the host can do for the console. A page uses a facet only when its capability is true. */
export type Capabilities = Shape<typeof CAPABILITIES>

const NO_CAPABILITIES: Capabilities = {
  platformAuth: false,
  credentials: false,
  monitoring: false,
  publishing: false,
}

export interface RuntimeMode {
  mode: Mode
  /** The rule that decided. */
  source: 'bridge' | 'user-agent' | 'query' | 'storage' | 'default'
  capabilities: Capabilities
}

export interface RuntimeInputs {
  userAgent: string
  search: string
  storedMode: string | null
  bridge: unknown
}

/** Inside the host the bridge always decides; a browser keeps its mode until a query says otherwise. */
export function detectRuntimeFrom(inputs: RuntimeInputs): RuntimeMode {
  const capabilities = readBridgeCapabilities(inputs.bridge)
  if (capabilities) return { mode: 'desktop', source: 'bridge', capabilities }

  const decide = (mode: Mode, source: RuntimeMode['source']): RuntimeMode => ({
    mode,
    source,
    capabilities: NO_CAPABILITIES,
  })
  if (/electron/iu.test(inputs.userAgent)) return decide('desktop', 'user-agent')
  const asked = new URLSearchParams(inputs.search).get(MODE_KEY)
  if (isMode(asked)) return decide(asked, 'query')
  if (isMode(inputs.storedMode)) return decide(inputs.storedMode, 'storage')
  return decide('web', 'default')
}

/** Decides afresh on every call: bridge, address and storage are all cheap to read. */
export function detectRuntime(): RuntimeMode {
  return detectRuntimeFrom({
    userAgent: navigator.userAgent,
    search: location.search,
    storedMode: localStorage.getItem(MODE_KEY),
    bridge: desktopBridge(),
  })
}

export function isDesktopMode(): boolean {
  return detectRuntime().mode === 'desktop'
}

export function readBridgeCapabilities(bridge: unknown): Capabilities | undefined {
  if (!isRecord(bridge) || bridge.protocolVersion !== 1) return undefined
  if (!recordOf(CAPABILITIES)(bridge.capabilities)) return undefined
  const { platformAuth, credentials, monitoring, publishing } = bridge.capabilities
  return { platformAuth, credentials, monitoring, publishing }
}

export function persistDetectedRuntime(): void {
  localStorage.setItem(MODE_KEY, detectRuntime().mode)
}

/** Remembers a mode for this browser. A bridge or a desktop user agent still overrules it. */
export function persistRuntimeMode(mode: Mode): void {
  localStorage.setItem(MODE_KEY, mode)
  const address = new URL(location.href)
  if (address.searchParams.has(MODE_KEY)) {
    address.searchParams.set(MODE_KEY, mode)
    history.replaceState(history.state, '', address)
  }
  persistDetectedRuntime()
}
