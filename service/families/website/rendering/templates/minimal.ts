/**
 * White, hairlines and one centred claim. Cards become the rows of a list. Like many real pages it sets
 * no ground of its own and counts on the browser's.
 */
export const MINIMAL = `
:root { --line: #e7e9ec; --radius: 6px }
body { background: none }
.wrap { max-width: 980px }
h1, h2, h3, summary { font-weight: 500 }
header { border-bottom: 1px solid var(--line) }
header .wrap { min-height: 66px }
header .button { display: none }
.site-brand { font-size: 17px; font-weight: 600 }
.site-brand i { width: 11px; height: 11px; border-radius: 50%; font-size: 0 }
nav { color: var(--quiet); font-size: 14px }
nav [aria-current=page] { color: var(--text); font-weight: 500 }
.button { border-radius: 99px; font-size: 15px; font-weight: 500 }
.hero { padding: calc(var(--room) * 1.3) 0 var(--room); text-align: center }
.hero.is-inner { padding-top: var(--room) }
.hero.is-home h1 { margin: 24px auto; font-size: clamp(32px, 5.2vw, 64px); font-weight: 300; letter-spacing: -.01em }
.eyebrow { color: var(--quiet); font-size: 13px; font-weight: 400; letter-spacing: .3em }
.lead { margin-inline: auto }
.hero:not(.has-image) .media { display: none }
.hero .wrap .media > * { margin-top: 36px; aspect-ratio: 3; border-radius: var(--radius) }
.block { padding: 0 0 var(--room) }
.block:not(.banners) .wrap { padding-top: calc(var(--room) * .6); border-top: 1px solid var(--line) }
.head h2 { font-size: 24px }
.head p { font-size: 15px }
h3, summary { font-size: 17px }
:is(.cards, .steps) .items, .news .items { grid-template-columns: 1fr; gap: 0 }
:is(.cards, .steps) .item { display: flex; align-items: start; gap: 24px; padding: 22px 0; border-bottom: 1px solid var(--line) }
.block .items > :is(.item, a, details):last-child { border-bottom: 0 }
.block:not(.gallery, .videos, .banners) .items > :first-child { padding-top: 0; border-top: 0 }
.cards .item > div { flex: 1 }
.cards .item > img { order: 1; width: clamp(80px, 12vw, 132px); border-radius: var(--radius) }
.steps .item::before { flex: none; font-size: 14px; font-weight: 400; line-height: 23px }
.videos .items { grid-template-columns: repeat(auto-fill, minmax(220px, 1fr)) }
.gallery .items { gap: 12px }
.gallery h3 { color: var(--quiet); font-size: 13px }
.contact dd { font-size: 16px; font-weight: 400 }
footer { border-top: 1px solid var(--line); background: none; color: var(--quiet) }
.about b { color: var(--text); font-size: 17px }
@media (min-width: 701px) {
  .block:not(.banners, .text, .reading) .wrap { display: grid; grid-template-columns: 1fr 2.1fr; align-items: start; column-gap: 56px }
  .block:not(.banners, .text) .wrap > :not(.head) { grid-column: 2 }
}
`
