/*
 * Answers the commands of one publishing run with the state of the page or with a control that may
 * be clicked, and holds the run to one source draft and one order of steps. Each command first
 * passes the latch, the binding id and the source check, and is then routed by phase. Target
 * commands resolve an element, which `grant` turns into an answer; the "started" commands
 * acknowledge a click and move the phase on. Refusals are thrown and gathered in `answer`, which
 * decides whether they may be retried or end the binding.
 */
import type { LayoutControlCommand } from '../../../../../publishing/scripts/page-function-slots.ts'
import { refusal } from '../../../../kit/page/page-basics.ts'
import { grant } from '../../../shared/page/grant.ts'
import { latch } from '../../../shared/page/latch.ts'
import { allShown, enabled, shown } from '../../../shared/page/shown.ts'
import { must, reasonOf, refuse } from '../../../shared/refused.ts'
import { COVER_SETTINGS } from '../../layout-contract.ts'
import { reads } from '../layout-elements.ts'
import { ControlsPending, type CoverSwitch } from './cover-settings.ts'
import {
  findNext,
  findTemplateCard,
  LayoutScene,
  NOTHING_SET,
  type Controls,
} from './layout-scene.ts'
import type { LayoutSource } from './layout-source.ts'

/**
 * The scene's flags are spread in as false, so the source state has the same cover flags as a
 * layout state.
 */
export const SOURCE_STATE = { ready: true, phase: 'source', ...NOTHING_SET }
const FINALIZING_STATE = { ready: true, phase: 'finalizing', nextStarted: true }

/** What a later look may find otherwise. Every other refusal stays, and for Next all of them do. */
const TRANSIENT = new Set([
  'layout-pending',
  'controls-pending',
  'control-disabled',
  'target-outside-viewport',
  'obscured',
  'start-missing',
  'start-ambiguous',
  'start-not-confirmed',
  'start-consumed',
  'layout-control-failed',
])

export interface ControlInput {
  bindingId: string
  title?: string
}

/**
 * The commands that ask for something to click; `isTarget` makes the same distinction at run time
 * by the ending.
 */
type TargetCommand = Extract<LayoutControlCommand, `${string}-target`>

/** One document's way from the source draft through the layout to Next. It only moves forward. */
export class LayoutBinding {
  private readonly bound: ControlInput
  private readonly source: LayoutSource
  private readonly scene: LayoutScene
  /**
   * Holds the first lasting refusal. `answer` looks here before doing anything else, so later
   * commands get the same reason back.
   */
  private readonly broken = latch()
  /** "layout" from the acknowledged start on; the scene knows whether it has been seen yet. */
  private phase: 'source' | 'layout' | 'finalizing' = 'source'
  /**
   * The start button found first. It must stay the same element, and without it the start can't be
   * acknowledged.
   */
  private startButton?: Element
  /**
   * Footer and button as first resolved for Next; any replacement of either is refused afterwards.
   */
  private next?: { footer: Element; button: Element }
  /**
   * Set by a granted Next target and required by its acknowledgement.
   */
  private nextReady = false

  constructor(bound: ControlInput, source: LayoutSource) {
    this.bound = bound
    // The scene needs the draft's fields to tell that the page has really left the source editor.
    this.source = source
    this.scene = new LayoutScene(source.fields)
  }

  answer(command: LayoutControlCommand, { bindingId, title }: ControlInput): object {
    // The binding exists already, so a second begin is refused, but without breaking the one that
    // is running.
    if (command === 'layout-begin') return refusal('begin-consumed')
    if (this.broken.reason) return refusal(this.broken.reason)
    try {
      // The title is optional after begin; where it is sent, it must still be the bound one.
      const isOurs = bindingId === this.bound.bindingId && (!title || title === this.bound.title)
      must(isOurs, 'binding-mismatch')
      this.source.checkIntegrity()
      return this.route(command)
    } catch (error) {
      const reason = reasonOf(error, 'layout-control-failed')
      // The same reason can weigh differently: `control-disabled` on the start button may be asked
      // again, but on Next it latches.
      if (command.startsWith('layout-next') || !TRANSIENT.has(reason))
        return this.broken.fail(reason)
      const detail = error instanceof ControlsPending && { pendingDetail: error.pendingDetail }
      return { ...refusal(reason), ...detail }
    }
  }

  private route(command: Exclude<LayoutControlCommand, 'layout-begin'>): object {
    if (this.phase === 'finalizing') {
      // The platform may have replaced the layout already; nothing binds to what comes after it.
      return command === 'layout-controls-state' ? FINALIZING_STATE : refusal('next-consumed')
    }
    if (isTarget(command)) return this.grantTarget(command)
    switch (command) {
      case 'layout-started':
        // Needs an earlier start target. In the source phase without one this refuses, and the
        // refusal is transient, so the right order can still follow.
        must(this.phase === 'source' && this.startButton, 'start-consumed')
        this.phase = 'layout'
        return { ready: true, phase: 'source', started: true }
      case 'layout-next-started':
        must(this.nextReady, 'next-not-prepared')
        this.phase = 'finalizing'
        return FINALIZING_STATE
      case 'layout-controls-state':
        // Before the start is acknowledged the draft itself must be current; afterwards the scene
        // is what has to be recognised.
        if (this.phase === 'layout') return this.scene.recognise().state
        must(this.source.isCurrent(), 'source-changed')
        return SOURCE_STATE
    }
  }

  private grantTarget(command: TargetCommand): object {
    const action = command.replace(/-target$/u, '')
    const answer = grant(() => this.resolve(command), { action, box: 'centre', isUsable })
    // Only a state has a `phase`: nothing needs clicking. The refusal is spread last so that its
    // `ready` replaces the state's true.
    if ('phase' in answer) return { ...answer, ...refusal('already-set') }
    // Thrown rather than returned, so that `answer` applies its rule about lasting reasons here as
    // well.
    if (!answer.ready) refuse(answer.reason)
    // Recorded after a ready grant; the scene then allows the editor to be mounted anew once.
    this.scene.templateSelectionPrepared ||= command === 'layout-template-select-target'
    this.nextReady ||= command === 'layout-next-target'
    return answer
  }

  /** The control to click, or the state when it needs no click. */
  private resolve(command: TargetCommand): Element | Controls['state'] {
    this.source.checkIntegrity()
    if (command === 'layout-start-target') return this.resolveStart()
    // Next requires a cover panel that has been read whole at least once, whatever the phase.
    must(command !== 'layout-next-target' || this.scene.coverSettled, 'next-not-ready')
    must(this.phase === 'layout', 'start-not-confirmed')

    const controls = this.scene.recognise()
    // `recognise` throws while the page isn't whole, so everything below works on a complete
    // scene.
    const { state, cover } = controls
    const { templateSelectionRequired, templatePanelVisible } = state
    if (command === 'layout-template-tab-target') {
      return templateSelectionRequired && !templatePanelVisible ? controls.templateTab : state
    }
    if (command === 'layout-template-select-target') {
      if (!templateSelectionRequired) return state
      // This reason isn't transient: asking for the card before the template tab is open ends the
      // binding. The tab has to be clicked first.
      must(templatePanelVisible, 'template-tab-required')
      return findTemplateCard(controls.panel)
    }
    must(!templateSelectionRequired, 'template-selection-required')
    if (command === 'layout-next-target') return this.resolveNext(controls)
    if (command === 'layout-cover-tab-target') return cover ? state : controls.coverTab

    // `cover` exists just while the cover tab is open. Asking for a cover setting earlier is a
    // lasting refusal, like the card without its tab.
    must(cover, 'cover-tab-required')
    switch (command) {
      case 'layout-cover-none-target':
        return state.coverNoneSelected ? state : cover.noImagePicture
      case 'layout-author-off-target':
        return controlWhileOn(cover.author) ?? state
      case 'layout-duration-off-target':
        return controlWhileOn(cover.duration) ?? state
      case 'layout-summary-off-target':
        return controlWhileOn(cover.summary) ?? state
    }
  }

  private resolveStart(): Element {
    must(this.phase === 'source', 'start-consumed')
    must(this.source.isCurrent(), 'source-changed')
    const candidates = allShown(document, 'button, [role="button"]')
    // Looks for a second match so that two buttons with the same words are reported instead of the
    // first being taken.
    const [button, second] = candidates.filter((found) => reads(found, '一键排版'))
    must(button, 'start-missing')
    must(!second, 'start-ambiguous')
    // On the first look there is nothing to compare with, so the button is compared with itself.
    must(button === (this.startButton ?? button), 'start-control-changed')
    must(isUsable(button), 'control-disabled')
    this.startButton = button
    return button
  }

  private resolveNext({ state, root }: Controls): Element {
    // Reread on each request: a setting that has been switched on again since its click holds Next
    // back.
    must(
      COVER_SETTINGS.every(({ flag }) => state[flag]),
      'next-settings-unconfirmed',
    )
    const { footer, button } = findNext(root)
    must(isUsable(button), 'control-disabled')
    this.next ??= { footer, button }
    must(this.next.footer === footer && this.next.button === button, 'next-control-changed')
    return button
  }
}

function isTarget(command: string): command is TargetCommand {
  return command.endsWith('-target')
}

function controlWhileOn({ control, isOff, isDisabled }: CoverSwitch): Element | undefined {
  // Comes before the check for disabled, so a switch that is off passes even if it can't be
  // operated.
  if (isOff) return undefined
  must(!isDisabled, 'control-disabled')
  return control
}

function isUsable(control: Element): boolean {
  return shown(control) && enabled(control, '.d-switch-disabled')
}
