import { CLOSE_SIGN, make, openDialog, part } from '../../kit/page/widgets.ts'

/** A click on a control shows only once the page has rendered again. */
const RENDER_DELAY_MS = 50

export interface RadioGroup {
  show: (chosen: string) => void
}

/** These radios follow clicks on what is seen of them. Their inputs take no part. */
export function addRadios(
  group: HTMLElement,
  labels: readonly string[],
  choose: (label: string) => void,
): RadioGroup {
  const radios = labels.map((label) => {
    const radio = make(`<label class="byte-radio">
      <input type="radio" hidden><span><div class="byte-radio-inner"></div><span>${label}</span></span>
    </label>`)
    radio.addEventListener('click', (event) => event.preventDefault())
    part(radio, 'span').addEventListener('click', () =>
      setTimeout(() => choose(label), RENDER_DELAY_MS),
    )
    return radio
  })
  group.append(...radios)
  return {
    show(chosen) {
      for (const [index, radio] of radios.entries()) {
        part(radio, '.byte-radio-inner').classList.toggle('checked', labels[index] === chosen)
      }
    },
  }
}

/** Answers a way to read the box. */
export function addCheckbox(holder: HTMLElement, label: string, ticked: boolean): () => boolean {
  const box = make(`<label class="byte-checkbox">
    <input type="checkbox" hidden><span><div class="byte-checkbox-inner"></div><span>${label}</span></span>
  </label>`)
  const input = part<HTMLInputElement>(box, 'input')
  let state = ticked
  input.checked = state
  input.addEventListener('click', (event) => {
    event.preventDefault()
    const wanted = !state
    setTimeout(() => {
      state = wanted
      input.checked = wanted
    }, RENDER_DELAY_MS)
  })
  holder.append(box)
  return () => state
}

export function footer(action: string, back = '取消'): string {
  return `<footer>
    <button data-cancel><span>${back}</span></button><button class="primary"><span>${action}</span></button>
  </footer>`
}

export function showNoAdNotice(): HTMLElement {
  return openDialog(`<div class="byte-modal-wrapper" role="dialog"><div class="byte-modal">
    ${CLOSE_SIGN}<h2>提示</h2><p>你选择了不投放广告，本篇文章将不会产生广告收益。</p>${footer('确定')}
  </div></div>`)
}
