/**
 * One gesture acts once, on every button and link of the console. The second click of a double click
 * may hit what the first has brought up in its place, and an Enter that stays down would order again,
 * at a price that nobody has seen. `data-quick` on a control, or around some, lets quick clicks count:
 * for paging, steppers and moving things up and down. Toolbars have them anyway.
 */
const CONTROLS = 'button, a[href], summary, [role="button"]'
const QUICK = '[data-quick], [role="toolbar"]'
/** Here Enter writes, or the editor itself decides. */
const WRITES = 'textarea, [contenteditable="true"]'

const stop = (event: Event) => {
  event.preventDefault()
  event.stopImmediatePropagation()
}

document.addEventListener(
  'click',
  (event) => {
    if (event.detail < 2 || !(event.target instanceof Element)) return
    const control = event.target.closest(CONTROLS)
    if (control && !control.closest(QUICK)) stop(event)
  },
  { capture: true },
)

document.addEventListener(
  'keydown',
  (event) => {
    if (!event.repeat || event.key !== 'Enter' || !(event.target instanceof Element)) return
    if (!event.target.closest(`${WRITES}, ${QUICK}`)) stop(event)
  },
  { capture: true },
)
