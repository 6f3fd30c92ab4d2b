/*
 * Holds what the user has set for the next generation and turns it into the order. The setters
 * merge partial changes into one state object, and `orderOf` is applied when the order is sent, so
 * picks that are out of use stay in the state but not in the order.
 */
import { useState } from 'react'
import { findTemplate } from '../model/catalogue.ts'

export type GenerationChoices = ReturnType<typeof useGenerationChoices>

const AT_FIRST = {
  style: 'auto',
  palette: 'auto',
  brief: '',
  pageCount: 4,
  /** From then on no template proposes its own count. */
  pageCountChosen: false,
  knowledgeScope: 'auto',
  imageMode: 'auto',
  knowledgeIds: [] as string[],
  imageIds: [] as string[],
}

/** What the user wants of the next generation. */
export function useGenerationChoices() {
  const [choices, setChoices] = useState(AT_FIRST)
  const change = (changes: Partial<typeof AT_FIRST>) =>
    setChoices((last) => ({ ...last, ...changes }))

  const chooseStyle = (style: string) => {
    // Starting from 4 pages, "corporate" proposes 5 and "minimal" then 3. A style without a
    // template, such as "auto", keeps the present count, and so does a count that the user chose.
    const proposed = choices.pageCountChosen ? undefined : findTemplate(style)?.recommendedPages
    change({ style, pageCount: proposed ?? choices.pageCount })
  }
  return { ...choices, change, chooseStyle }
}

/** The choices as the service takes them. */
export function orderOf(choices: GenerationChoices) {
  // An automatic palette is left undefined, and ids go along only in their "selected" mode: 12
  // picked images under "none" are sent as an empty list.
  const { style, palette, brief, knowledgeScope, imageMode, pageCount } = choices
  return {
    style,
    palette: palette === 'auto' ? undefined : palette,
    brief,
    knowledgeScope,
    imageMode,
    knowledgeIds: knowledgeScope === 'selected' ? choices.knowledgeIds : [],
    imageIds: imageMode === 'selected' ? choices.imageIds : [],
    pageCount,
  }
}
