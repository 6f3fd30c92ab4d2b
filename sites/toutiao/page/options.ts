import type { Writing } from '../../kit/editor-contract.ts'
import { hasVariant } from '../../kit/page/editor-kit.ts'
import { element } from '../../kit/page/page-kit.ts'
import { part } from '../../kit/page/widgets.ts'
import { addCheckbox, addRadios, showNoAdNotice } from './controls.ts'

const [WITH_ADS, WITHOUT_ADS] = ['投放广告赚收益', '不投放广告']

export interface Options {
  declaredAI: boolean
  advertise: boolean
  publishWeitoutiao: boolean
  toutiaoFirst: boolean
}

/** The form remembers an author who wanted every way to earn. Answers a way to read it. */
export function addOptions({ declaredAI: declared = false, fields = {} }: Writing): () => Options {
  const declaredAI = addCheckbox(element('#statement'), '引用AI', declared)
  const toutiaoFirst = addCheckbox(element('#first'), '头条首发', fields.toutiaoFirst !== false)
  const publishWeitoutiao = addCheckbox(
    element('#weitoutiao'),
    '发布得更多收益',
    fields.publishWeitoutiao !== false,
  )
  const advertise = addAdvertising(fields.advertise !== false)
  return () => ({
    declaredAI: declaredAI(),
    advertise: advertise(),
    publishWeitoutiao: publishWeitoutiao(),
    toutiaoFirst: toutiaoFirst(),
  })
}

function addAdvertising(wanted: boolean): () => boolean {
  const group = element('#advertising')
  if (hasVariant('no-advertising')) {
    group.parentElement?.remove()
    return () => false
  }
  let chosen = wanted ? WITH_ADS : WITHOUT_ADS
  const radios = addRadios(group, [WITH_ADS, WITHOUT_ADS], (label) => {
    if (label === WITH_ADS || !hasVariant('ad-dialog')) return choose(label)
    if (document.querySelector('.byte-modal')) return
    const notice = showNoAdNotice()
    part(notice, '.primary').addEventListener('click', () => {
      notice.remove()
      choose(label)
    })
  })
  function choose(label: string): void {
    chosen = label
    radios.show(label)
  }
  radios.show(chosen)
  return () => chosen === WITH_ADS
}
