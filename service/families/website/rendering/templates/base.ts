/** What all templates share. Each then gives header, first screen and cards a shape of its own. */
export const BASE = `
:root { --text: #1c2328; --quiet: #59636b; --paper: #fff; --radius: 0px;
  --line: color-mix(in srgb, var(--accent) 14%, transparent);
  --deep: color-mix(in srgb, var(--accent) 62%, #05080b) }
* { box-sizing: border-box; margin: 0; min-width: 0 }
html { scrollbar-width: thin }
body { background: var(--paper); color: var(--text); font: 16px/1.8 var(--sans); overflow-wrap: anywhere }
main { counter-reset: block }
h1, h2, h3, .site-brand, summary, .about b { font-family: var(--titles); line-height: 1.35 }
h1, h2 { text-wrap: balance; word-break: keep-all }
p { text-wrap: pretty }
h3 { font-size: 19px }
a { color: inherit; text-decoration: none }
img, video { display: block; width: 100%; object-fit: cover }
.wrap { width: min(1160px, 100% - clamp(40px, 8vw, 112px)); margin-inline: auto }
.button { display: inline-block; padding: 12px 30px; border-radius: var(--radius);
  background: var(--accent); color: #fff; font-weight: 600; transition: opacity .2s }
.button:hover { opacity: .86 }

.topline { display: none; font-size: 13px }
.topline .wrap, .legal { display: flex; flex-wrap: wrap; justify-content: space-between; gap: 0 24px }
header { position: relative; z-index: 3 }
header .wrap { display: flex; align-items: center; gap: 0 36px; min-height: 78px }
header .button { flex: none; padding: 7px 20px; font-size: 14px }
.site-brand { display: flex; flex: none; max-width: 50%; align-items: center; gap: 10px; font-size: 21px; font-weight: 700 }
.site-brand i { display: grid; flex: none; place-items: center; width: 36px; height: 36px;
  border-radius: var(--radius); background: var(--accent); color: #fff; font-size: 18px; font-style: normal }
.site-brand-logo { width: auto; max-width: 120px; height: 38px; object-fit: contain }
nav { display: flex; flex-wrap: wrap; gap: 0 30px; margin-left: auto; font-size: 15px }
nav > * { flex: none; padding: 6px 0 }
nav [aria-current=page] { font-weight: 700 }
.menu { position: relative; cursor: default }
.menu > div { position: absolute; top: 100%; left: -18px; display: none; width: 220px; padding: 8px 0;
  background: #fff; color: var(--text); box-shadow: 0 14px 40px #0003; text-align: left }
.menu:is(:hover, :focus-within) > div { display: grid }
.menu a { padding: 6px 18px }
.menu a:hover { background: var(--soft) }

.hero { position: relative }
.hero .wrap { display: grid; align-items: center; gap: 32px 56px }
.hero h1 { margin: 16px 0 20px; font-size: clamp(30px, 4.3vw, 54px); line-height: 1.25 }
.hero.is-inner h1 { font-size: clamp(28px, 3.4vw, 42px) }
.eyebrow { color: var(--accent); font-size: 14px; font-weight: 600; letter-spacing: .14em }
.lead { max-width: 32em; color: var(--quiet); font-size: 18px; white-space: pre-line }
.hero .button { margin-top: 32px }
.hero .media > * { width: 100%; aspect-ratio: 5 / 4 }
.hero.is-inner .media > * { aspect-ratio: 16 / 9 }
.art { background: radial-gradient(circle at 72% 34%, var(--spark) 0 9%, transparent 9.2%),
  repeating-radial-gradient(circle at 72% 34%, transparent 0 43px, #ffffff24 44px 45px),
  linear-gradient(140deg, var(--deep), color-mix(in srgb, var(--accent) 78%, #fff)) }

.block { padding: var(--room) 0 }
.head { margin-bottom: calc(var(--gap) * 1.6); counter-increment: block }
.head h2 { font-size: clamp(25px, 2.9vw, 36px) }
.head p { max-width: 42em; margin-top: 14px; color: var(--quiet); white-space: pre-line }
.block .media { margin-bottom: var(--gap) }
.block .media img { max-height: 380px; border-radius: var(--radius) }
.items { display: grid; grid-template-columns: repeat(auto-fit, minmax(min(290px, 100%), 1fr));
  gap: var(--gap); counter-reset: item }
.item { position: relative; counter-increment: item }
.item > img { aspect-ratio: 3 / 2; max-height: 360px }
.item p, .videos p { margin-top: 8px; color: var(--quiet); font-size: 15px; white-space: pre-line }
.products .item p { display: -webkit-box; overflow: hidden; -webkit-box-orient: vertical; -webkit-line-clamp: 3 }
.products .items, .videos .items { grid-template-columns: repeat(auto-fill, minmax(min(290px, 100%), 1fr)) }
.text.has-image .wrap { display: grid; grid-template-columns: 1fr 1fr; align-items: center; gap: var(--gap) 64px }
.block.text .head, .block.text .media { margin-bottom: 0 }
.text .items { grid-column: 1 / -1; margin-top: var(--gap) }
.steps .items { grid-template-columns: repeat(auto-fit, minmax(min(200px, 100%), 1fr)) }
.steps .item::before { content: counter(item, decimal-leading-zero); display: block; margin-bottom: 14px;
  color: var(--accent); font: 700 18px/1 var(--titles) }
.gallery .items { grid-template-columns: repeat(3, 1fr) }
.gallery .item img { border-radius: var(--radius) }
.gallery h3 { margin-top: 10px; font-size: 15px; font-weight: 500 }
.faq .items, .profile .items { display: block; max-width: 820px }
details { padding: 20px 0; border-bottom: 1px solid var(--line) }
summary { display: flex; justify-content: space-between; gap: 20px; font-size: 18px; font-weight: 600; cursor: pointer }
summary::after { content: '+'; flex: none; color: var(--accent) }
[open] > summary::after { content: '−' }
details p { margin-top: 12px; color: var(--quiet); white-space: pre-line }

.banners { padding-bottom: 0 }
.banners .items { display: flex; overflow-x: auto; padding-bottom: 10px; scroll-snap-type: x mandatory; scrollbar-width: thin }
.banners figure { position: relative; flex: 1 0 max(42%, min(400px, 86%)); height: clamp(190px, 24vw, 280px); overflow: hidden;
  border-radius: var(--radius); background: var(--accent); scroll-snap-align: start }
.banners img { height: 100% }
figcaption { position: absolute; inset: auto 0 0; padding: 56px 28px 22px;
  background: linear-gradient(transparent, #000000b0); color: #fff; font-size: 15px }
figcaption b { display: block; font: 700 23px/1.5 var(--titles) }
video { margin-bottom: 14px; aspect-ratio: 16 / 9; border-radius: var(--radius); background: var(--deep) }
.news .items { grid-template-columns: 1fr 1fr; gap: 0 56px }
.news a { padding: 18px 0; border-top: 1px solid var(--line) }
.news a:hover h3 { text-decoration: underline }
.news h3 { font-size: 17px; font-weight: 500 }
time { color: var(--quiet); font-size: 13px }
.prose > * + * { margin-top: 1em }
.prose h2 { margin-top: 1.4em; font-size: 22px }
.prose > :first-child { margin-top: 0 }
.prose blockquote { padding: 12px 22px; border-left: 3px solid var(--spark); background: var(--soft) }
.reading .wrap { max-width: 760px }

.contact .wrap { display: grid; grid-template-columns: 1fr 1.25fr; align-items: center; gap: var(--gap) 56px }
.block.contact .head { margin: 0; text-align: left }
.site-contacts { display: flex; align-items: center; gap: 24px }
.site-contacts dl { display: grid; flex: 1; grid-template-columns: 1fr 1fr; gap: 20px 28px }
dt { font-size: 13px; opacity: .72 }
.contact dd { font-size: 18px; font-weight: 600; line-height: 1.5 }
.site-wechat-code { flex: 0 0 104px }
footer { position: relative; padding: 56px 0 28px; background: var(--deep); color: #ffffffd0; font-size: 14px }
footer .wrap { display: grid; grid-template-columns: 1fr 1.25fr; gap: 28px 56px }
footer dl { row-gap: 10px }
.about b { font-size: 22px }
.about p { max-width: 26em; margin-top: 8px; opacity: .8 }
.links, .legal { grid-column: 1 / -1 }
.links { display: flex; flex-wrap: wrap; gap: 4px 22px }
.links span, .legal { opacity: .72 }
.legal { padding-top: 20px; border-top: 1px solid color-mix(in srgb, currentColor 20%, transparent); font-size: 13px }
`

/** Comes last, and by `html body` outweighs every template's columns. */
export const PHONE = `
@media (max-width: 860px) {
  header .wrap { flex-wrap: wrap; justify-content: space-between; column-gap: 12px; padding-top: 14px }
  .site-brand { max-width: 100% }
  html body nav { flex-wrap: nowrap; order: 3; width: 100%; margin: 8px 0 4px; gap: 0 20px; overflow-x: auto; font-size: 14px; scrollbar-width: none }
  .menu { position: static }
  .menu > div { left: 20px }
}
@media (max-width: 700px) {
  html body :is(.hero, .block, .text.has-image, footer) .wrap,
  html body .block:is(.news, .cards, .steps) .items { grid-template-columns: minmax(0, 1fr) }
  html body .gallery .items { grid-template-columns: 1fr 1fr; gap: 14px }
  .contact .site-contacts dl { grid-template-columns: 1fr }
  .lead { font-size: 16px }
}
`
