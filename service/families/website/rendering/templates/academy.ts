/** A college: a line above the header, a framed picture, a matrix of courses, steps as badges. */
export const ACADEMY = `
:root { --paper: #fdfcf8; --radius: 3px }
.topline { display: block; padding: 6px 0; background: var(--accent); color: #ffffffe0; letter-spacing: .06em }
header { border-bottom: 4px double var(--line); background: #fff }
header .wrap { min-height: 88px }
header .button { display: none }
.site-brand { color: var(--accent); font-size: 24px; letter-spacing: .12em }
.site-brand i { width: 40px; height: 44px; border-radius: 3px 3px 50% 50%; box-shadow: inset 0 0 0 2px var(--accent), inset 0 0 0 3px var(--spark) }
nav { font-family: var(--titles); font-size: 16px }
nav [aria-current=page] { box-shadow: 0 2px var(--spark); color: var(--accent) }
.hero { padding: var(--room) 0; background: repeating-linear-gradient(transparent 0 39px, #00000007 39px 40px), var(--soft) }
.hero .wrap { grid-template-columns: 1.15fr 1fr }
.hero h1 { color: var(--accent); font-size: clamp(29px, 4vw, 50px) }
.eyebrow { display: inline-block; padding: 3px 0; border-block: 1px solid var(--spark) }
.hero .button { box-shadow: inset 0 0 0 3px var(--accent), inset 0 0 0 4px #ffffff60; letter-spacing: .1em }
.hero .media, .text .media { margin-right: 14px; padding: 14px; border: 1px solid var(--line); background: #fff;
  box-shadow: 14px 14px 0 -1px var(--soft), 14px 14px 0 var(--spark) }
.head h2 { color: var(--accent); letter-spacing: .08em }
.block:not(.text, .contact) .head { text-align: center }
.block:not(.text, .contact) .head p, .faq .items, .profile .items { margin-inline: auto }
.block:not(.text, .contact) .head h2::after { content: '◆'; display: block; width: 132px; margin: 14px auto 0; color: var(--spark);
  font-size: 11px; background: linear-gradient(90deg, var(--spark) 38%, transparent 0 62%, var(--spark) 0) center / 100% 1px no-repeat }
.cards .item { display: flex; flex-direction: column; border: 1px solid var(--line); border-top: 5px solid var(--accent); background: #fff }
.cards .item:nth-child(even) { border-top-color: var(--spark) }
.cards .item > div { flex: 1; order: -1; padding: 24px 26px }
.cards .item > img { width: calc(100% - 52px); margin: 0 26px 26px; aspect-ratio: 2 }
.cards h3::before { content: counter(item, cjk-ideographic) '、'; color: var(--accent) }
.text, .news { border-block: 1px solid var(--line); background: #fff }
.steps { background: var(--accent); color: #fff }
.steps .head h2 { color: #fff }
.steps .head p, .steps .item p { color: #ffffffc8 }
.steps .item { text-align: center }
.steps .item::before { content: counter(item, cjk-ideographic); width: 76px; margin: 0 auto 20px; border: 5px double var(--spark);
  border-radius: 50%; color: var(--spark); font-size: 26px; line-height: 66px }
.gallery .item { padding: 10px; border: 1px solid var(--line); background: #fff; text-align: center }
.contact .wrap { padding: clamp(24px, 4.6vw, 56px); border: 4px double var(--spark); background: var(--soft) }
`
