/** A group's portal: dark header, a slanted first screen, ruled headings, a grid without gaps. */
export const CORPORATE = `
header { background: var(--deep); color: #fff }
header .button, .hero .button, .site-brand i { background: var(--spark); color: var(--deep) }
nav { column-gap: 0 }
nav > * { padding: 26px 20px; color: #ffffffd0 }
nav [aria-current=page] { background: #ffffff12; box-shadow: inset 0 -3px var(--spark); color: #fff }
.hero { overflow: hidden; color: #fff; background: linear-gradient(#ffffff09 1px, transparent 0) 0 0 / 56px 56px,
  linear-gradient(90deg, #ffffff09 1px, transparent 0) 0 0 / 56px 56px, var(--accent) }
.hero .wrap { grid-template-columns: 1fr 1fr; padding: calc(var(--room) * 1.15) 0 }
.hero.is-inner .wrap { padding: calc(var(--room) * .7) 0 }
.hero h1 { font-size: clamp(29px, 3.9vw, 50px); font-weight: 800 }
.eyebrow { padding-left: 12px; border-left: 3px solid var(--spark); color: var(--spark); line-height: 1.2 }
.lead { color: #ffffffc8 }
.hero .button::after { content: ' →' }
.head { padding-left: 20px; border-left: 5px solid var(--accent) }
.head h2 { font-size: clamp(24px, 2.5vw, 32px); font-weight: 800 }
.cards .items { gap: 1px }
.cards .item { background: #fff; box-shadow: 0 0 0 1px color-mix(in srgb, var(--accent) 16%, #fff) }
.cards .item > img { aspect-ratio: 16 / 9 }
.cards .item > div { padding: 26px 28px 32px }
.cards .item > div::before { content: counter(item, decimal-leading-zero) ' /'; display: block; margin-bottom: 8px;
  color: var(--quiet); font-size: 13px; font-weight: 700 }
.cards .item:hover { box-shadow: 0 0 0 1px var(--accent), inset 0 -4px var(--spark) }
.text, .products, .news, .faq { background: var(--soft) }
.steps .items { gap: 20px 4px }
.steps .item::before { content: 'STEP ' counter(item, decimal-leading-zero); margin-bottom: 18px; padding: 15px 20px;
  background: var(--accent); color: #fff; font-size: 14px; letter-spacing: .1em;
  clip-path: polygon(0 0, calc(100% - 18px) 0, 100% 50%, calc(100% - 18px) 100%, 0 100%) }
.steps .item > div { padding-inline: 20px }
.gallery .items { gap: 4px }
.gallery .item > img + div { position: absolute; inset: auto 0 0; padding: 0 16px 10px; background: #0009; color: #fff }
.gallery .item > img + div p { color: inherit }
.news .items { grid-template-columns: 1fr }
.news a { display: flex; align-items: baseline; gap: 28px }
.news time { flex: none; color: var(--accent); font-weight: 700 }
.contact { background: var(--accent); color: #fff }
.contact .head { border-color: var(--spark) }
.contact .head p, .contact .item p { color: #ffffffc8 }
@media (min-width: 701px) {
  .hero .media { position: absolute; inset: 0 0 0 51%; background: var(--spark); clip-path: polygon(20% 0, 100% 0, 100% 100%, 0 100%) }
  .hero .wrap .media > * { height: 100%; aspect-ratio: auto; clip-path: polygon(21.5% 0, 100% 0, 100% 100%, 1.5% 100%) }
}
@media (max-width: 860px) { nav > * { padding: 10px 2px } nav [aria-current=page] { background: none } }
`
