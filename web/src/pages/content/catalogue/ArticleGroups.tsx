import { Link } from 'react-router'
import type { ArticleRecord } from '../../../contracts/content/article.ts'
import { groupBy } from '../../../domain/group-by.ts'
import { localTime } from '../../../domain/time/local-time.ts'
import { platformDisplayName } from '../../../domain/platform-catalogue.ts'
import { dotted } from '../../../domain/text/phrases.ts'
import { classNames } from '../../../ui/class-names.ts'
import { CheckBox } from '../../../ui/controls/CheckBox.tsx'
import { toggleGroupSelection } from '../../../ui/lists/group-selection.ts'
import { Chip } from '../../../ui/status/Chip.tsx'
import { articlePath, isLocked, releaseLabel } from '../articles/article-state.ts'
import { articleSourceLabel } from './catalogue-query.ts'

interface ArticleGroupsProps {
  articles: readonly ArticleRecord[]
  selected: readonly string[]
  disabled: boolean
  onSelect: (ids: string[]) => void
}

/** The articles of one page, by the task that made them. */
export function ArticleGroups({ articles, selected, disabled, onSelect }: ArticleGroupsProps) {
  const groups = groupBy(articles, ({ planName }) => planName || '未命名任务')
  return Array.from(groups, ([name, members]) => (
    <section key={name} aria-label={name}>
      <div className="vyr-subbar bg-inset">
        <h3 className="font-semibold wrap-anywhere">{name}</h3>
        <span className="cap muted">{`本页 ${members.length} 篇`}</span>
      </div>
      <ul className="vyr-rows">
        {members.map((article) => {
          const { id, title, platformStyle } = article
          const ticked = selected.includes(id)
          const facts = [
            articleSourceLabel(article),
            platformStyle && `风格 ${platformDisplayName(platformStyle)}`,
            localTime(article.createdAt),
          ]
          return (
            <li key={id} className={classNames(ticked && 'is-selected')}>
              <CheckBox
                aria-label={`选择 ${title}`}
                checked={ticked}
                disabled={disabled}
                onChange={() => onSelect(toggleGroupSelection(selected, [id]))}
              />
              <div className="min-w-0 flex-1 wrap-anywhere">
                <Link className="font-semibold text-inherit" to={articlePath(id)}>
                  {title}
                </Link>
                <p className="cap muted">{dotted(...facts)}</p>
              </div>
              <Chip tone={isLocked(article) ? 'success' : 'neutral'} look="bare">
                {releaseLabel(article) || '未同步'}
              </Chip>
              <Link className="vyr-btn-quiet is-s" to={articlePath(id)}>
                查看文章
              </Link>
            </li>
          )
        })}
      </ul>
    </section>
  ))
}
