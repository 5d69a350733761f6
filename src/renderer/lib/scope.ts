import { useLayoutEffect, useRef } from 'react'
import { type NavigateOptions, useLocation, useNavigate } from 'react-router'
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
    // The window's address changes with the press; the screen stays until the next one has loaded.
    const place = window.location.hash
    return () => then !== null && scope.current === then && window.location.hash === place
  }
}

/**
 * Leads on after an answer, unless the founder went elsewhere meanwhile; called before the question is sent.
 */
export function useLeadOn() {
  const isHere = useScope()
  const navigate = useNavigate()
  return () => {
    const stillHere = isHere()
    return (to: string, options?: NavigateOptions) => {
      if (stillHere()) void navigate(to, options)
    }
  }
}

/** The same where the answer takes the whole screen away: then only the window's address tells where the founder is. */
export function useLeadOnFromGone() {
  const navigate = useNavigate()
  return () => {
    const place = window.location.hash
    return (to: string) => {
      if (window.location.hash === place) void navigate(to)
    }
  }
}
