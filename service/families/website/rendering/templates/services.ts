/** Friendly and reassuring: a soft rounded first screen, floating cards, steps on a line. */
export const SERVICES = `
:root { --radius: 20px; --paper: #fcfdfd; --float: 0 18px 44px -18px color-mix(in srgb, var(--accent) 34%, transparent) }
.button { border-radius: 99px; box-shadow: var(--float) }
.site-brand i { border-radius: 12px }
nav { column-gap: 4px }
nav > * { padding: 5px 16px; border-radius: 99px }
nav [aria-current=page] { background: var(--soft); color: var(--accent) }
.hero .wrap { grid-template-columns: 1.1fr 1fr; padding: clamp(28px, 5vw, 64px); border-radius: 32px;
  background: radial-gradient(circle at 100% 0, color-mix(in srgb, var(--spark) 24%, transparent), transparent 46%), var(--soft) }
.hero h1 { color: var(--deep); font-size: clamp(29px, 3.8vw, 48px) }
.eyebrow { display: inline-block; padding: 3px 14px; border-radius: 99px; background: #fff; letter-spacing: .04em }
.hero .media > * { border-radius: 28px 88px 28px 28px; box-shadow: var(--float) }
.block { padding: calc(var(--room) * .72) 0 }
.banners { padding-bottom: 0 }
.block:not(.text) .head { text-align: center }
.block:not(.text, .contact) .head p, .faq .items, .profile .items { margin-inline: auto }
.cards .item { padding: 12px; border-radius: var(--radius); background: #fff;
  box-shadow: 0 0 0 1px #0000000a, var(--float); transition: translate .2s }
.cards .item:hover { translate: 0 -5px }
.cards .item > img { border-radius: 12px }
.cards .item > div { padding: 18px 14px 14px }
.cards .item > div:first-child::before { content: '✓'; display: grid; place-items: center; width: 44px; height: 44px;
  margin-bottom: 16px; border-radius: 14px; background: var(--soft); color: var(--accent); font-weight: 700 }
.steps .wrap { padding: clamp(28px, 4.6vw, 56px); border-radius: 32px; background: var(--soft) }
.steps .item { text-align: center }
.steps .item::before { content: counter(item); width: 52px; margin-inline: auto; border-radius: 50%;
  background: var(--accent); color: #fff; font-size: 20px; line-height: 52px }
details { margin-bottom: 12px; padding: 20px 26px; border: 0; border-radius: 16px; background: var(--soft) }
.news .items { gap: 14px }
.news a { padding: 18px 24px; border: 1px solid var(--line); border-radius: 16px; background: #fff }
.contact .wrap { padding: clamp(28px, 5vw, 60px); border-radius: 32px; color: #fff;
  background: linear-gradient(120deg, var(--deep), var(--accent)) }
.contact .head p, .contact .item p { color: #ffffffc8 }
footer { background: var(--soft); color: var(--text) }
@media (min-width: 1100px) {
  .steps .item:not(:last-child)::after { content: ''; position: absolute; top: 26px; left: calc(50% + 40px);
    width: calc(100% + var(--gap) - 80px); border-top: 2px dashed color-mix(in srgb, var(--accent) 30%, transparent) }
}
@media (max-width: 860px) { html body header nav { gap: 0; margin-bottom: 14px } nav > * { padding-inline: 10px } }
`
