/*
 * Recognises the layout page and reports what still has to be clicked there. Each look finds the
 * structural elements afresh and compares them with the pinned ones, finds the two tabs, decides
 * whether the template must be changed, and reads the cover settings if their tab is open. A first
 * complete look pins the elements, and a first complete cover panel settles the number of choices;
 * from then on the same lack is a lasting refusal instead of a pending one. The two finders at the
 * end locate the template card and the Next button inside elements a recognised scene has
 * supplied.
 */
import { all, only } from '../../../../../page/elements.ts'
import { allWordsOf } from '../../../../kit/page/page-basics.ts'
import { allShown, shown } from '../../../shared/page/shown.ts'
import { must, refuse } from '../../../shared/refused.ts'
import type { CoverFlags } from '../../layout-contract.ts'
import { childrenMatching, reads, unique, uniqueChild } from '../layout-elements.ts'
import { LAYOUT_ROOT } from '../pinned-source.ts'
import { readCoverSettings, type CoverSettings } from './cover-settings.ts'

/** The one template that has a cover of its own and paints nothing on it but the title. */
const PLAIN_TEMPLATE = '优雅几何'
const SELECTED_TEMPLATE = '.template-card.selected .template-title'
const DECORATED_THEME = '.theme-60, .theme-yellow'
/**
 * Marks of a cover that carries more than the title; a match inside the cover calls for the
 * template step.
 */
const COVER_DECORATION = `${DECORATED_THEME}, .cover-header-line, .summary-container, foreignObject, [class*="top-decorator-"], .grid-pattern`

/**
 * The flags as long as no cover panel has been read; spread first, then overridden by those that
 * were.
 */
export const NOTHING_SET: CoverFlags = {
  coverPanelVisible: false,
  coverNoneSelected: false,
  authorOff: false,
  durationOff: false,
  summaryOff: false,
}

/**
 * The names compared one by one with the pinned scene. A replaced element is found here even if it
 * looks the same.
 */
const SCENE_PARTS = [
  'root',
  'center',
  'left',
  'wrapper',
  'outer',
  'panel',
  'header',
  'tabs',
] as const

type Scene = Record<(typeof SCENE_PARTS)[number], Element>

/**
 * What one look yields. `state` is plain data for the answer; the elements beside it are for
 * resolving targets.
 */
export interface Controls {
  state: CoverFlags & {
    ready: true
    phase: 'layout'
    templateSelectionRequired?: true
    templatePanelVisible?: boolean
  }
  root: Element
  panel: Element
  templateTab: Element
  coverTab: Element
  /** Once the cover tab is open. */
  cover?: CoverSettings
}

/**
 * The layout page, held to the elements that it showed first. Until it has been seen whole, what is
 * missing is only pending; afterwards it is a change.
 */
export class LayoutScene {
  /** The page may mount its editor anew after this one click, once. */
  templateSelectionPrepared = false
  /**
   * Elements of the source draft, which must be out of sight and outside the layout before the
   * layout counts.
   */
  private readonly sourceFields: readonly Element[]
  /**
   * The elements of the last accepted look; undefined until the first one, which is what makes a
   * lack pending.
   */
  private pinned?: Scene
  /**
   * Set by the first cover panel read without a refusal; each later reading must show as many
   * choices.
   */
  private settledChoiceCount?: number
  /**
   * Spends the single replacement of the editor wrapper.
   */
  private templateWrapperRebound = false
  /**
   * Remembers that the plain template was seen selected over an undecorated cover, for when the
   * open cover tab removes the list.
   */
  private templateCompatibleConfirmed = false

  constructor(sourceFields: readonly Element[]) {
    this.sourceFields = sourceFields
  }

  get coverSettled(): boolean {
    return this.settledChoiceCount !== undefined
  }

  recognise(): Controls {
    const scene = this.findScene()
    const tabs = this.findTabs(scene.tabs)
    // Pinned after the tabs were found as well, so a first look without its tabs stays pending.
    this.pinned = scene
    const found = { root: scene.root, panel: scene.panel, ...tabs }
    const state = { ready: true, phase: 'layout', ...NOTHING_SET } as const
    const coverIsOpen = tabs.coverTab.matches('.active')
    // Comes before the cover settings: while the template must change, an open cover panel isn't
    // read or settled.
    if (this.needsTemplate(scene, coverIsOpen)) {
      const template = {
        templateSelectionRequired: true,
        templatePanelVisible: !coverIsOpen,
      } as const
      return { ...found, state: { ...state, ...template } }
    }
    if (!coverIsOpen) return { ...found, state }
    const cover = readCoverSettings(scene.panel, this.settledChoiceCount)
    // Recorded once `readCoverSettings` has returned, so a pending panel never fixes a count.
    this.settledChoiceCount = cover.choiceCount
    return { ...found, state: { ...state, ...cover.flags }, cover }
  }

  private incomplete(reason: string): never {
    refuse(this.pinned ? reason : 'layout-pending')
  }

  private findScene(): Scene {
    const [root, secondRoot] = all(document, LAYOUT_ROOT)
    if (!root) this.incomplete('layout-root-changed')
    must(!secondRoot, 'layout-ambiguous')
    const center = uniqueChild(root, '.edit-page-center')
    const left = uniqueChild(center, '.edit-left')
    const wrapper = uniqueChild(left, '.editor-wrapper')
    const outer = only(childrenMatching(center, '.setting-container'))
    const panel = uniqueChild(outer, '.setting-container-new.setting-panel')
    const header = uniqueChild(panel, '.header-bar')
    const tabs = uniqueChild(header, '.tabs')
    if (!center || !left || !wrapper || !outer || !panel || !header || !tabs) {
      this.incomplete('layout-structure')
    }
    const scene = { root, center, left, wrapper, outer, panel, header, tabs }

    // Nothing is pinned on the first look, so the list is empty and the scene is taken as it is.
    const changed = SCENE_PARTS.filter((part) => this.pinned && this.pinned[part] !== scene[part])
    // The wrapper has to be the sole change. A new wrapper together with a new panel, for
    // instance, is refused.
    const isRebinding = only(changed) === 'wrapper' && this.mayRebind(panel)
    must(changed.length === 0 || isRebinding, 'layout-root-changed')
    if (!Object.values(scene).every((part) => shown(part))) this.incomplete('layout-hidden')
    // During the transition the old editor may still be visible or sit inside the new root; either
    // way the layout isn't ready.
    if (this.sourceFields.some((field) => root.contains(field) || shown(field))) {
      this.incomplete('layout-transition-unconfirmed')
    }
    // Follows the checks on the scene, so the replacement counts as used when the new wrapper was
    // accepted.
    this.templateWrapperRebound ||= isRebinding
    return scene
  }

  /**
   * Allows a new wrapper under three conditions: the template click was granted, neither a
   * replacement nor a settled cover came before, and the plain template now reads as selected.
   */
  private mayRebind(panel: Element): boolean {
    const isUnused = !this.templateWrapperRebound && !this.coverSettled
    const isSelected = reads(unique(panel, SELECTED_TEMPLATE), PLAIN_TEMPLATE)
    return this.templateSelectionPrepared && isUnused && isSelected
  }

  private findTabs(bar: Element): Pick<Controls, 'templateTab' | 'coverTab'> {
    const tabs = childrenMatching(bar, '.tab')
    const [coverTab, secondCoverTab] = tabs.filter((tab) => reads(tab, '封面设置'))
    const [active, secondActive] = childrenMatching(bar, '.active')
    // A third child in the bar, a second cover tab or two active tabs can't be told apart
    // reliably, so they are refused at once and not treated as pending.
    must(bar.childElementCount <= 2 && !secondCoverTab && !secondActive, 'cover-tab-unconfirmed')
    const templateTab = tabs.find((tab) => reads(tab, '选择模板'))
    if (!coverTab || !templateTab || !active || !shown(coverTab) || !shown(templateTab)) {
      this.incomplete('cover-tab-unconfirmed')
    }
    return { templateTab, coverTab }
  }

  /**
   * Tells whether another template has to be chosen. A title set inside the text always needs it;
   * otherwise the cover must be decorated, hold an image without the plain template, or belong to
   * another selected template. Throws while old and new cards can't be distinguished yet.
   */
  private needsTemplate({ wrapper, panel }: Scene, coverIsOpen: boolean): boolean {
    const inlineTitles = all(wrapper, '[data-dom-type="articleTitle"]')
    const covers = all(wrapper, '.cover-outer-container')
    const hasInlineTitle = inlineTitles.length > 0
    // Cards without any cover and without an inline title are a page still being laid out, so no
    // judgement is made yet.
    const isPaginating = unique(wrapper, '.editor-cards-wrapper') && covers.length === 0
    must(hasInlineTitle || !isPaginating, 'layout-pending')

    const cover = hasInlineTitle ? undefined : only(covers)
    const selected = all(panel, SELECTED_TEMPLATE)
    const title = only(selected)
    // The open cover tab may hide the list that says which template is selected,
    const plainIsSelected = reads(title, PLAIN_TEMPLATE) || allWordsOf(title) === PLAIN_TEMPLATE
    // or take it away.
    const wasPlain = coverIsOpen && this.templateCompatibleConfirmed && selected.length === 0
    const isDecorated = cover !== undefined && isDecoratedCover(cover)
    // An image on the cover is acceptable with the plain template, whether its title is read now
    // or was confirmed before the list went away.
    const hasForeignImage =
      Boolean(cover?.querySelector('[data-dom-type="cover"]')) && !plainIsSelected && !wasPlain
    // Counts until the template click has been granted; after that, another title being selected
    // isn't by itself a reason to ask again.
    const otherIsSelected =
      cover !== undefined &&
      selected.length === 1 &&
      !plainIsSelected &&
      !this.templateSelectionPrepared
    const isUnfit = isDecorated || hasForeignImage || otherIsSelected

    // Once the cover has settled, a cover that looks unfit no longer leads back to the template
    // step; an inline title still does.
    if (!hasInlineTitle && (this.coverSettled || !isUnfit)) {
      this.templateCompatibleConfirmed ||= plainIsSelected && !isDecorated
      return false
    }
    // The old cards haven't gone yet, and the template is never clicked twice.
    must(!plainIsSelected, 'layout-pending')
    if (hasInlineTitle) {
      // The inline title is accepted as the old form just where no cover exists and it opens the
      // first card.
      const isInPlace = covers.length === 0 && opensFirstCard(only(inlineTitles), wrapper)
      must(isInPlace, 'template-structure-unconfirmed')
    } else {
      must(shown(cover), 'layout-pending')
    }
    return true
  }
}

/**
 * Finds the plain template's card for a click. It must be a visible direct child of the one list,
 * and not selected yet, since a selected card has nothing to gain from a click.
 */
export function findTemplateCard(panel: Element): Element {
  const list = unique(panel, '.template-list')
  // The list must sit in a tab panel directly under the pinned settings panel, so a list elsewhere
  // in it isn't taken.
  const holder = list?.parentElement
  const isInPlace = holder?.matches('.tab-panel') && holder.parentElement === panel
  must(list && shown(list) && isInPlace, 'template-structure-unconfirmed')
  const isPlain = (card: Element) => reads(unique(card, '.template-title'), PLAIN_TEMPLATE)
  const card = only(all(list, '.template-card').filter(isPlain))
  const isOffered = card?.parentElement === list && shown(card) && !card.matches('.selected')
  must(isOffered, 'template-choice-unconfirmed')
  return card
}

/**
 * Finds the footer and the one visible button in it that reads as Next. Whether the button can be
 * used is left to the binding.
 */
export function findNext(root: Element): { footer: Element; button: Element } {
  const footer = uniqueChild(root, '.footer-new')
  must(footer && shown(footer), 'next-footer-unconfirmed')
  const [button, second] = allShown(footer, 'button').filter((found) => reads(found, '下一步'))
  must(button, 'next-missing')
  must(!second, 'next-ambiguous')
  // The right words aren't enough: classes and type must fit too, so another button with the same
  // label is refused.
  must(button.matches('button.custom-button.submit[type="button"]'), 'next-control-unconfirmed')
  return { footer, button }
}

function isDecoratedCover(cover: Element): boolean {
  const hasDecoration = cover.matches(DECORATED_THEME) || cover.querySelector(COVER_DECORATION)
  // More than one container inside a cover counts as decoration, even if none of the listed marks
  // is found.
  return Boolean(hasDecoration) || all(cover, '.cover-container').length > 1
}

function opensFirstCard(title: Element | undefined, wrapper: Element): boolean {
  if (!title || !shown(title) || !title.parentElement?.matches('.tiptap.ProseMirror')) return false
  // `querySelector` yields the first card in document order, so a title in the second card fails.
  return wrapper.querySelector('.card-outer-container')?.contains(title) === true
}
