import { ENGINE_TARGETS } from '../catalogue/engine-catalogue.ts'
import { engineFail } from '../engine-failure.ts'
import type { EngineAssistance, EngineConsultation } from '../window/engine-assistance.ts'
import type { EngineChat } from '../window/engine-chat.ts'
import type { EngineSnapshot } from '../window/engine-window-types.ts'
import { loadInitialAddress } from '../window/first-load.ts'
import { consult, type Asking } from './asking.ts'

const RELOADS = 2
const LOGIN_POLL_MS = 300
const REACTION_MS = 300

const VERIFICATION_MESSAGE = '引擎需要人工验证，请在窗口完成验证后继续'

/** Completes only on a page that is signed in and ready for a question. */
export async function awaitLogin(asking: Asking): Promise<void> {
  const { chat, assistance } = asking
  let snapshot = await awaitDecision(asking)
  // Nothing has been typed yet, so a page that stayed blank may be loaded again.
  for (let reload = 0; reload < RELOADS && isUndecided(snapshot); reload += 1) {
    await loadAgain(chat)
    snapshot = await awaitDecision(asking)
  }
  // A conversation that is to go on would be lost.
  const isNew = !chat.submittedBaseline
  if (chat.setup.seed && isNew && snapshot.page.loginRequired && !snapshot.page.challenge) {
    snapshot = await awaitAccount(asking)
  }
  if (assistance && isUndecided(snapshot)) {
    snapshot = (await dismissObstacle(asking, assistance)) ?? snapshot
    if (!snapshot.loggedIn) snapshot = (await findComposer(asking, assistance)) ?? snapshot
  }

  if (snapshot.loggedIn) return
  if (snapshot.page.challenge) engineFail('ENGINE_VERIFICATION_REQUIRED', VERIFICATION_MESSAGE)
  if (snapshot.page.loginRequired) engineFail('ENGINE_LOGIN_REQUIRED', loginMessage(asking))
  engineFail(
    'ENGINE_PAGE_NOT_READY',
    '引擎页面尚未加载完成，已保留登录；本次未发送提问，可稍后重试',
  )
}

async function awaitDecision({ chat, timing }: Asking): Promise<EngineSnapshot> {
  chat.trace.stage = 'inspect'
  let snapshot = await chat.snapshot()
  const deadline = Date.now() + timing.readyMs
  while (isUndecided(snapshot) && Date.now() < deadline) {
    await chat.browser.pause(Math.min(timing.pollMs, LOGIN_POLL_MS))
    snapshot = await chat.snapshot()
  }
  return snapshot
}

/** A page asks everybody for a login until the engine's account service has answered it. */
async function awaitAccount({ chat, timing }: Asking): Promise<EngineSnapshot> {
  await loadAgain(chat)
  chat.trace.stage = 'inspect'
  const deadline = Date.now() + timing.readyMs
  for (;;) {
    const snapshot = await chat.snapshot()
    if (snapshot.loggedIn || snapshot.page.challenge || Date.now() >= deadline) return snapshot
    await chat.browser.pause(Math.min(timing.pollMs, LOGIN_POLL_MS))
  }
}

async function loadAgain(chat: EngineChat): Promise<void> {
  await loadInitialAddress(chat).catch(async (error: unknown) => {
    throw await chat.trace.failure(error, 'ENGINE_LOAD_FAILED')
  })
}

function isUndecided({ loggedIn, page }: EngineSnapshot): boolean {
  return !loggedIn && !page.loginRequired && !page.challenge
}

async function dismissObstacle(
  asking: Asking,
  assistance: EngineAssistance,
): Promise<EngineSnapshot | undefined> {
  const advice = await consultUnlessWalled(asking, 'dismiss-modal')
  if (!advice || !(await assistance.act(advice))) return undefined
  await asking.chat.browser.pause(REACTION_MS)
  const snapshot = await asking.chat.snapshot()
  const evidence = { healedStage: 'monitor-inspect-modal' }
  if (snapshot.loggedIn) advice.reportImmediateVerifiedSuccess(evidence)
  else advice.recordPendingGraduation(evidence)
  return snapshot
}

async function findComposer(
  asking: Asking,
  assistance: EngineAssistance,
): Promise<EngineSnapshot | undefined> {
  const advice = await consultUnlessWalled(asking, 'monitor-composer')
  if (advice?.decision.verdict !== 'act' || !(await assistance.heal('composer', advice)))
    return undefined
  const snapshot = await asking.chat.snapshot()
  if (snapshot.loggedIn)
    advice.recordPendingGraduation({ healedStage: 'monitor-composer-selector' })
  return snapshot
}

async function consultUnlessWalled(
  asking: Asking,
  stage: string,
): Promise<EngineConsultation | undefined> {
  const advice = await consult(asking, stage)
  if (advice?.decision.verdict !== 'hard-wall') return advice
  const { hardWallKind, userMessage } = advice.decision
  if (hardWallKind === 'verification-required') {
    engineFail('ENGINE_VERIFICATION_REQUIRED', userMessage || VERIFICATION_MESSAGE)
  }
  const code = hardWallKind === 'login-required' ? 'ENGINE_LOGIN_REQUIRED' : 'ENGINE_PAGE_NOT_READY'
  engineFail(code, userMessage || loginMessage(asking))
}

function loginMessage({ chat }: Asking): string {
  return `请先在本机登录${ENGINE_TARGETS[chat.setup.engine].name}`
}
