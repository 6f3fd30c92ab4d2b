/** A magazine: words over a picture as wide as the window, paper, pictures at uneven heights. */
export const PORTFOLIO = `
:root { --paper: #faf9f5 }
h1, h2, h3 { font-weight: 500 }
body:has(main > .hero:first-child) header { position: absolute; inset: 0 0 auto; color: #fff }
.site-brand { font-weight: 500; letter-spacing: .22em }
.site-brand i { display: none }
nav { letter-spacing: .1em }
nav [aria-current=page] { box-shadow: 0 1px currentColor; font-weight: 400 }
header .button { border: 1px solid; background: none; color: inherit; font-weight: 400 }
.hero { overflow: hidden; background: var(--deep); color: #fff }
.hero .wrap { align-items: end; min-height: clamp(560px, 52vw, 720px); padding: 150px 0 72px }
.hero.is-inner .wrap { min-height: 440px }
.hero .media, .hero .media::after { position: absolute; inset: 0 }
.hero .wrap .media > * { height: 100%; aspect-ratio: auto }
.hero .media::after { content: ''; opacity: .9;
  background: linear-gradient(#0007, transparent 35%), linear-gradient(20deg, var(--deep) 18%, transparent 95%) }
.copy { position: relative; z-index: 1; max-width: 820px }
.hero.is-home h1 { font-size: clamp(34px, 5.6vw, 72px); letter-spacing: .04em }
.eyebrow { color: var(--spark); font-weight: 400; letter-spacing: .3em }
.lead { color: #ffffffd8 }
.hero .button { background: var(--paper); color: var(--accent); font-weight: 500; letter-spacing: .12em }
.head::before { content: counter(block, decimal-leading-zero) ' ——'; display: block; margin-bottom: 12px;
  color: var(--accent); font: italic 17px Georgia, serif }
.head h2 { font-size: clamp(27px, 3.5vw, 44px); letter-spacing: .05em }
.cards .item > img { aspect-ratio: 4 / 5; max-height: 440px }
.products .item > img { aspect-ratio: 4 / 3 }
.cards .item > div { margin-top: 18px; padding-top: 16px; border-top: 1px solid var(--accent) }
.text, .faq { background: var(--soft) }
.text.has-image .wrap { grid-template-columns: 1.3fr 1fr }
.text .media { order: -1 }
.block.text .media img { max-height: none; aspect-ratio: 5 / 4 }
.steps .item::before { color: var(--spark); font: italic 60px/1 Georgia, serif }
.gallery .item:nth-child(odd) img { aspect-ratio: 1 }
.contact { background: var(--accent); color: #fff }
.contact .head p, .contact .head::before, .contact .item p { color: #ffffffc8 }
.contact dd { font-weight: 400 }
@media (min-width: 1000px) {
  :is(.cards, .gallery) .item:nth-child(3n + 2) { margin-top: 64px }
  :is(.profile, .faq, .news) .wrap { display: grid; grid-template-columns: 1fr 2fr; column-gap: 56px }
}
`
