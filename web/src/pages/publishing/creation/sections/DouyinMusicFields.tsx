import { useState } from 'react'
import type { DouyinMusic } from '../../../../contracts/publishing/creation-options.ts'
import { DOUYIN_MUSIC_KEYWORD_MAX } from '../../../../domain/publishing-options.ts'
import { Field, Input } from '../../../../ui/controls/Field.tsx'
import { Choice } from '../../../../ui/controls/Radio.tsx'
import { isValidMusic } from '../creation-draft.ts'

const MODES = [
  ['none', '不添加配乐（默认）', '保持纯图文笔记'],
  ['recommended', '推荐热歌首曲', '自动选用推荐榜首曲'],
  ['search', '按关键词搜曲库', '搜歌名 / 风格挂载首曲'],
] as const

export function DouyinMusicFields({
  music,
  onChange,
}: {
  music: DouyinMusic
  onChange: (music: DouyinMusic) => void
}) {
  const [typed, setTyped] = useState('')
  const length = music.mode === 'search' ? music.keyword.trim().length : 0
  const count = `${length} / ${DOUYIN_MUSIC_KEYWORD_MAX}`
  return (
    <section>
      <h3>抖音图文背景音乐（官方曲库配乐）</h3>
      <p className="cap muted">
        发布抖音图文笔记时，可自动打开抖音创作者中心曲库侧边栏挂载官方正版配乐；其他平台不受此设置影响。
      </p>
      <div className="grid gap-2 sm:grid-cols-3">
        {MODES.map(([mode, label, explanation]) => (
          <Choice
            key={mode}
            name="douyin-music"
            explanation={explanation}
            checked={music.mode === mode}
            onChange={() =>
              onChange(mode === 'search' ? { mode, keyword: typed || '轻音乐' } : { mode })
            }
          >
            {label}
          </Choice>
        ))}
      </div>
      {music.mode === 'search' && (
        <Field
          label="曲库搜索关键词（如歌名、轻音乐、宣传片、阳光）"
          hint={count}
          error={
            isValidMusic(music)
              ? ''
              : `${count} · 请输入要检索的背景音乐关键词，或切换为「推荐热歌首曲」。`
          }
        >
          <Input
            maxLength={DOUYIN_MUSIC_KEYWORD_MAX}
            placeholder="请输入 1～40 个字符的抖音曲库搜索词…"
            value={music.keyword}
            onChange={({ target: { value } }) => {
              setTyped(value)
              onChange({ mode: 'search', keyword: value })
            }}
          />
        </Field>
      )}
    </section>
  )
}
