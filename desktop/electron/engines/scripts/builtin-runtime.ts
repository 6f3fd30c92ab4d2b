/*
 * Builds, while the module loads, the settings with which each engine's page is followed when no
 * pack brings its own. An engine's address, cookie names and selectors come from the catalogue,
 * and the selectors that chat pages share are added behind them. The result goes through the same
 * validator as the runtime of a pack, so both keep the same bounds and come out frozen. A
 * catalogue entry outside those bounds therefore throws on import.
 */
import type { EngineKey } from '#bridge/platforms.ts'
import { ENGINE_TARGETS } from '../catalogue/engine-catalogue.ts'
import { SELECTOR_KEYS, type EngineSelectors, type MonitorRuntime } from '../page-contract.ts'
import { validateMonitorRuntime } from './monitor-runtime.ts'

/** What chat pages have in common; tried after an engine's own selectors. */
const COMMON_SELECTORS: EngineSelectors = {
  composer: [
    '#chat-textarea',
    '#chat-input',
    'textarea',
    '[contenteditable="true"]',
    '[role="textbox"]',
  ],
  identity: [
    'header [class*="avatar"]',
    'nav [class*="avatar"]',
    'aside [class*="avatar"]',
    '[class*="user-name"]',
    '[class*="userName"]',
    '[class*="usernickname"]',
    '[data-user-id]',
  ],
  guest: ['[data-testid="login-button"]'],
  assistant: [
    '[data-message-author-role="assistant"]',
    '[data-role="assistant"]',
    '[data-testid="assistant-message"]',
    '.conversation-flow-answer-container',
    '.chat-search-answer-generate',
    '.cs-answer-container',
    '[class*="message-assistant"]',
    '[class*="assistant-message"]',
    '[class*="bot-message"]',
    '.ai-entry-block.ai-markdown',
    '.ds-markdown',
    '.cosd-markdown',
    '[class*="markdown"]',
  ],
  user: [
    '[data-message-author-role="user"]',
    '[data-role="user"]',
    '[class*="user-message"]',
    '[class*="message-user"]',
    '[class*="question"]',
    '[class*="query"]',
  ],
  send: [
    'button[data-testid="send-button"]',
    'button[aria-label*="发送"]',
    'button[aria-label*="Send" i]',
    '.ci-submit-button',
    '#ci-submit-button-ai',
    'button[class*="send"]',
    '[class*="send-btn"]',
  ],
  stop: [
    '[data-testid="stop-button"]',
    'button[aria-label*="停止"]',
    'button[aria-label*="Stop" i]',
  ],
  challenge: [
    'iframe[src*="captcha"]',
    '[class*="captcha-container"]',
    '[class*="verify-dialog"]',
    '[id*="captcha"]',
  ],
}

/**
 * These calls run at load: the function below is hoisted, but COMMON_SELECTORS is a constant and
 * has to stand above this line.
 */
export const BUILTIN_MONITOR_RUNTIME: Readonly<Record<EngineKey, MonitorRuntime>> = Object.freeze({
  deepseek: builtinRuntime('deepseek'),
  doubao: builtinRuntime('doubao'),
  qwen: builtinRuntime('qwen'),
  ernie: builtinRuntime('ernie'),
  yuanbao: builtinRuntime('yuanbao'),
})

function builtinRuntime(engine: EngineKey): MonitorRuntime {
  const { url, cookies, selectors: own } = ENGINE_TARGETS[engine]
  // A Set keeps the first place of a repeated selector, so the engine's own stay in front: own
  // composer selectors 'textarea' and '#a' give 'textarea', '#a', '#chat-textarea', '#chat-input'
  // and so on.
  const lists = SELECTOR_KEYS.map((key) => [
    key,
    [...new Set([...(own[key] ?? []), ...COMMON_SELECTORS[key]])],
  ])
  // The timeout is already the most that the validator accepts; raising it here alone would make
  // the import throw.
  return validateMonitorRuntime(engine, {
    url,
    enterToSend: true,
    selectors: Object.fromEntries(lists),
    authentication: { cookieNames: cookies, storageKeys: [] },
    timing: { timeoutMs: 300_000, settleMs: 2400, pollMs: 600, readyMs: 15_000 },
  })
}
