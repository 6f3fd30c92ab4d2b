import { xhsTitleWeight } from '../../../../contracts/preflight/title-check.ts'
import type { CtripPublication } from '../../../../contracts/publishing/creation-options.ts'
import { isVisible } from '../../../../contracts/text-rules.ts'
import { beijingDay } from '../../../../domain/time/beijing-time.ts'
import {
  isSohuDeclaration,
  SOHU_DECLARATION_LABELS,
} from '../../../../domain/publishing-options.ts'
import { CheckBox } from '../../../../ui/controls/CheckBox.tsx'
import { Field, Input, Select } from '../../../../ui/controls/Field.tsx'
import { Options } from '../../../../ui/controls/Options.tsx'
import type { FullArticle } from '../../data/full-reads.ts'
import { isGenerated, isValidTitle, type CreationDraft } from '../creation-draft.ts'
import type { FormProps } from '../creation-form.ts'
import type { CreateBody } from '../pending-request.ts'
import { DouyinMusicFields } from './DouyinMusicFields.tsx'

interface PlatformSectionsProps extends FormProps {
  draft: CreationDraft
  articles: readonly FullArticle[]
  /** A request that was sent already shows what it holds, whatever tasks there are by now. */
  frozen?: CreateBody
}

interface ArticleFieldsProps extends FormProps {
  articles: readonly { id: string; title: string }[]
}

/** The options of those platforms that are going to get something. */
export function PlatformSections({ form, change, draft, articles, frozen }: PlatformSectionsProps) {
  const named = (entries: readonly { articleId: string }[] = [], unknown = '原请求文章') =>
    entries.map(({ articleId: id }) => ({
      id,
      title: articles.find((article) => article.id === id)?.title ?? unknown,
    }))

  const ctrip = frozen ? named(frozen.ctripPublications) : draft.ctripArticles
  const sohu = frozen ? named(frozen.sohuDeclarations) : draft.sohuArticles
  const titled = frozen
    ? named(frozen.platformTitles, '原标题待重新同步')
    : draft.titles.map(({ article }) => article)
  const mustDeclareAI = (id: string) =>
    draft.body.declareAI || articles.some((article) => article.id === id && isGenerated(article))

  return (
    <>
      {ctrip.length > 0 && (
        <section>
          <h3>携程地点与拍摄日期</h3>
          <p className="cap muted">
            携程文章地点默认取所属企业的公司地址。与文章实际地点不同时，可单独修改，不影响企业资料和相册。
          </p>
          {ctrip.map(({ id, title }) => (
            <CtripPublicationFields
              key={id}
              title={title}
              value={form.ctrip[id] ?? { articleId: id }}
              onChange={(value) => change({ ctrip: { ...form.ctrip, [id]: value } })}
            />
          ))}
        </section>
      )}
      {sohu.length > 0 && (
        <SohuDeclarationFields
          form={form}
          change={change}
          articles={sohu}
          mustDeclareAI={mustDeclareAI}
        />
      )}
      {(frozen ? frozen.douyinMusic : draft.hasDouyin) && (
        <DouyinMusicFields music={form.music} onChange={(music) => change({ music })} />
      )}
      {titled.length > 0 && (
        <XiaohongshuTitleFields form={form} change={change} articles={titled} />
      )}
    </>
  )
}

interface CtripProps {
  title: string
  value: CtripPublication
  onChange: (value: CtripPublication) => void
}

function CtripPublicationFields({ title, value, onChange }: CtripProps) {
  const { location, ...withoutLocation } = value
  return (
    <div className="vyr-form-grid gap-y-2">
      <p className="col-span-full wrap-anywhere">{title}</p>
      <Field
        className="col-span-full"
        label="文章拍摄日期"
        hint="按这篇内容的实际情况填写。未填时保留为空，需在携程窗口补全；不会将平台默认的今天当作真实拍摄日期。"
      >
        <Input
          type="date"
          className="w-44"
          aria-label={`携程拍摄日期 ${title}`}
          max={beijingDay()}
          value={value.capturedOn ?? ''}
          onChange={(event) => onChange({ ...value, capturedOn: event.target.value })}
        />
      </Field>
      <CheckBox
        className="col-span-full"
        checked={location !== undefined}
        onChange={() =>
          onChange(location ? withoutLocation : { ...value, location: { name: '', address: '' } })
        }
      >
        为这篇文章使用其他地点
      </CheckBox>
      {location && (
        <>
          <Field label="地点名称">
            <Input
              required
              maxLength={200}
              aria-label={`携程地点名称 ${title}`}
              value={location.name}
              onChange={(event) =>
                onChange({ ...value, location: { ...location, name: event.target.value } })
              }
            />
          </Field>
          <Field label="详细地址">
            <Input
              required
              maxLength={500}
              aria-label={`携程地点地址 ${title}`}
              value={location.address}
              onChange={(event) =>
                onChange({ ...value, location: { ...location, address: event.target.value } })
              }
            />
          </Field>
        </>
      )}
    </div>
  )
}

function SohuDeclarationFields({
  articles,
  mustDeclareAI,
  form,
  change,
}: ArticleFieldsProps & { mustDeclareAI: (articleId: string) => boolean }) {
  return (
    <section role="group" aria-label="搜狐创作声明（每篇必选一项）">
      <h3>搜狐创作声明（每篇必选一项）</h3>
      <p className="cap muted">
        根据文章实际内容选择。已知由 AI 生成的文章将使用“含有AI生成内容”。
      </p>
      {articles.map(({ id, title }) => (
        <Field key={id} label={title}>
          <Select
            required
            aria-label={`搜狐创作声明：${title}`}
            disabled={mustDeclareAI(id)}
            value={mustDeclareAI(id) ? 'ai' : (form.sohu[id] ?? '')}
            onChange={({ target: { value } }) =>
              change({ sohu: { ...form.sohu, [id]: isSohuDeclaration(value) ? value : undefined } })
            }
          >
            <option value="">请选择符合内容的声明</option>
            <Options of={SOHU_DECLARATION_LABELS} />
          </Select>
        </Field>
      ))}
    </section>
  )
}

function XiaohongshuTitleFields({ articles, form, change }: ArticleFieldsProps) {
  return (
    <section>
      <h3>小红书最终标题</h3>
      <p className="cap muted">
        请确认每篇文章的小红书发布标题，最多 20
        字，英文和数字按半字计。标题随本次任务保存，重试沿用同一标题，来源文章保留。
      </p>
      {articles.map(({ id, title: sourceTitle }) => {
        const title = form.titles[id] ?? sourceTitle
        const count = `${xhsTitleWeight(title.trim()) / 2}/20`
        const advice = isVisible(title)
          ? '请改写为 20 字以内再检查发布信息'
          : '请填写可见的标题文字'
        return (
          <Field
            key={id}
            label={`来源标题：${sourceTitle}`}
            hint={`${count} · 将完整采用此标题`}
            error={isValidTitle(title) ? '' : `${count} · ${advice}`}
          >
            <Input
              aria-label={`小红书发布标题：${sourceTitle}`}
              maxLength={200}
              value={title}
              onChange={(event) => change({ titles: { ...form.titles, [id]: event.target.value } })}
            />
          </Field>
        )
      })}
    </section>
  )
}
