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
export function addOptions(): () => Options {
  const declaredAI = addCheckbox(element('#statement'), '引用AI', false)
  const toutiaoFirst = addCheckbox(element('#first'), '头条首发', true)
  const publishWeitoutiao = addCheckbox(element('#weitoutiao'), '发布得更多收益', true)
  const advertise = addAdvertising()
  return () => ({
    declaredAI: declaredAI(),
    advertise: advertise(),
    publishWeitoutiao: publishWeitoutiao(),
    toutiaoFirst: toutiaoFirst(),
  })
}

function addAdvertising(): () => boolean {
  const group = element('#advertising')
  if (hasVariant('no-advertising')) {
    group.parentElement?.remove()
    return () => false
  }
  let chosen = WITH_ADS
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
