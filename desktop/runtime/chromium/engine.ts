import { existsSync, mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { findClientBrowser } from '../../../tools/browsers.mjs'
import { defaultUserAgent } from '../app/application.ts'
import { Browser } from './browser.ts'
import { mergeSwitches, type Switch } from '../app/command-line.ts'
import { getPath } from '../app/paths.ts'
import { settings } from '../settings.ts'
import { invisibleScreen } from '../system/screen.ts'

export interface EnginePreparation {
  /** Where the browser finds the host's own schemes, as a host resolver rule. */
  hostRule: () => Promise<string>
  /** Runs before the browser has any page. It gets the browser, since `engine()` waits for it. */
  watch: (browser: Browser) => Promise<void>
}

let preparation: EnginePreparation | undefined
let starting: Promise<Browser> | undefined
let running: Browser | undefined

/** Said once by electron.ts, so that this module needs none of those that need it. */
export function prepareEngine(parts: EnginePreparation): void {
  preparation = parts
}

/** The one browser of this process. The first call starts it. */
export function engine(): Promise<Browser> {
  starting ??= start()
  return starting
}

/** The browser if it runs by now, for callers that cannot wait. */
export function runningEngine(): Browser | undefined {
  return running
}

async function start(): Promise<Browser> {
  const hostRule = await preparation?.hostRule()
  const profile = getPath('sessionData')
  if (settings.headed) silenceBrowser(profile)
  const browser = new Browser({
    program: findClientBrowser(),
    profile,
    switches: mergeSwitches([
      ...ALWAYS,
      ...(settings.headed ? HEADED : headless()),
      ...(process.getuid?.() === 0 ? AS_ROOT : []),
      ['user-agent', defaultUserAgent()],
      // Before those of the command line, since the first rule that fits a host counts.
      ['host-resolver-rules', hostRule ?? ''],
    ]),
    // The client's users have Chinese systems; --lang does nothing on Linux.
    environment: { LANGUAGE: 'zh_CN' },
  })
  await preparation?.watch(browser)
  running = browser
  return browser
}

/** No switch keeps the browser from offering to translate pages and to save passwords. */
function silenceBrowser(profile: string): void {
  const file = join(profile, 'Default/Preferences')
  if (existsSync(file)) return
  mkdirSync(dirname(file), { recursive: true })
  const preferences = { translate: { enabled: false }, credentials_enable_service: false }
  writeFileSync(file, JSON.stringify(preferences))
}

const ALWAYS: Switch[] = [
  // With windows the browser would otherwise quit when the last one closes.
  ['no-startup-window', ''],
  ['no-first-run', ''],
  ['no-default-browser-check', ''],
  ['no-proxy-server', ''],
  ['disable-quic', ''],
  ['disable-background-networking', ''],
  ['disable-component-update', ''],
  ['disable-sync', ''],
  ['disable-breakpad', ''],
  ['password-store', 'basic'],
  // Electron leaves a page alone that did not load.
  ['disable-auto-reload', ''],
  // Electron blocks no popups, and its pages see no automation.
  ['disable-popup-blocking', ''],
  ['disable-blink-features', 'AutomationControlled'],
  // Each window would otherwise carry two hidden pages of the address bar along.
  ['disable-features', 'WebUIOmniboxPopup'],
  ['disable-features', 'WebUIOmniboxAimPopup'],
  // history.back would otherwise bring a page back without its load events.
  ['disable-features', 'BackForwardCache'],
  // Pages answered by the request gate may otherwise not call loopback, as those of the network may.
  ['disable-features', 'LocalNetworkAccessChecks'],
  // Pages at http: addresses are asked for there, as the host's own requests are.
  ['disable-features', 'HttpsUpgrades'],
  ['disable-features', 'Translate'],
  ['disable-features', 'MediaRouter'],
  ['disable-features', 'OptimizationHints'],
  // Small pages would otherwise give back the memory that each script takes, and ask for it anew.
  ['enable-features', 'PartitionAllocLargeEmptySlotSpanRing'],
]
const headless = (): Switch[] => [
  ['headless', 'new'],
  ['screen-info', invisibleScreen()],
]
const HEADED: Switch[] = [
  // Hides the bar that warns of unsupported switches.
  ['test-type', ''],
  // Clicks and keys before a page's first picture would otherwise be lost; invisible pages take them.
  ['allow-pre-commit-input', ''],
]
const AS_ROOT: Switch[] = [['no-sandbox', '']]
