import type { SocialPost } from '@quorvane/api-server'
import { addDays, platformNames, weekdayLabel } from '@quorvane/operating-contracts'
import { ChevronLeft, ChevronRight } from 'lucide-react'
import { Link } from 'react-router'
import { IconButton } from '../../components/Button.tsx'
import { formatTime } from '../../lib/dates.ts'
import { calendarWeek, postHeadline, postStatus } from './growth.model.ts'
import styles from './growth.module.css'

interface GrowthCalendarProps {
  posts: SocialPost[]
  firstDay: string
  /** The founder's, in which the days are counted. */
  timezone: string
  today: string
  onMove(firstDay: string): void
}

/** A week of posts, each on the day on which it went or goes out. */
export function GrowthCalendar({ posts, firstDay, timezone, today, onMove }: GrowthCalendarProps) {
  const week = calendarWeek(posts, firstDay, timezone)
  return (
    <section aria-label="Calendar" className={styles.calendar}>
      <header>
        <p>
          <b>
            {weekdayLabel(firstDay)} to {weekdayLabel(addDays(firstDay, 6))}
          </b>{' '}
          · {timezone}
        </p>
        <IconButton label="Previous week" onClick={() => onMove(addDays(firstDay, -7))}>
          <ChevronLeft aria-hidden="true" />
        </IconButton>
        <IconButton label="Next week" onClick={() => onMove(addDays(firstDay, 7))}>
          <ChevronRight aria-hidden="true" />
        </IconButton>
      </header>
      <ol>
        {week.map(({ day, posts: onDay }) => (
          <li key={day} data-today={day === today || undefined}>
            <h2>{weekdayLabel(day)}</h2>
            <div>
              {onDay.map(({ post, moment }) => {
                const { label, tone } = postStatus(post.status)
                return (
                  <Link key={post.id} to={`/growth/posts/${post.id}`}>
                    <span>
                      {formatTime(moment, timezone)} · <span data-tone={tone}>{label}</span>
                    </span>
                    <b title={postHeadline(post)}>{postHeadline(post)}</b>
                    <span>{platformNames(post.destinations)}</span>
                  </Link>
                )
              })}
            </div>
          </li>
        ))}
      </ol>
    </section>
  )
}
