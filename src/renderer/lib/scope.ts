import { useLayoutEffect, useRef } from 'react'
import { useLocation } from 'react-router'
import { useWorkspace } from './workspace.tsx'

/** An answer that comes after the founder went elsewhere must neither move nor mark what they see then. */
export function useScope() {
  const slug = useWorkspace()?.workspaceSlug
  const { key } = useLocation()
  const scope = useRef<string | null>(null)
  useLayoutEffect(() => {
    scope.current = `${slug} ${key}`
    return () => {
      scope.current = null
    }
  }, [slug, key])
  return () => {
    const then = scope.current
    return () => then !== null && scope.current === then
  }
}
