import { Component, type ErrorInfo, type ReactNode } from 'react'
import { Button } from '../components/Button.tsx'
import styles from './ErrorBoundary.module.css'

interface Props {
  /** A change of it, as of the path, gives the next screen a fresh start. */
  resetKey: string
  children: ReactNode
}
interface State {
  failure: { error: unknown; resetKey: string } | null
}

const lineOf = (error: unknown) => (error instanceof Error ? error.message || error.name : String(error))

/** Confines a screen that throws to its own pane. */
export class ErrorBoundary extends Component<Props, State> {
  override state: State = { failure: null }

  static getDerivedStateFromError(error: unknown): Partial<State> {
    return { failure: { error, resetKey: '' } }
  }

  static getDerivedStateFromProps({ resetKey }: Props, { failure }: State): Partial<State> | null {
    if (!failure || failure.resetKey === resetKey) return null
    // The first render after the throw notes where it happened; a later one elsewhere forgets it.
    return { failure: failure.resetKey === '' ? { ...failure, resetKey } : null }
  }

  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo) {
    console.error('[renderer] screen crashed', error, componentStack)
  }

  override render() {
    const { failure } = this.state
    if (!failure) return this.props.children
    return (
      <section role="alert" className={styles.stopped}>
        <h1>This screen stopped working</h1>
        <code className={styles.line}>{lineOf(failure.error)}</code>
        <p>The rest of Quorvane is still running.</p>
        <Button onClick={() => this.setState({ failure: null })}>Try again</Button>
      </section>
    )
  }
}
