import type { CaseFinding } from '@quorvane/api-server'
import { Link } from 'react-router'
import styles from './findings.module.css'

const BUILD_LABEL = {
  started: 'Build started',
  proposed: 'Build waits for your approval',
  failed: 'Build did not start',
}

/** What an investigation handed on to the product. */
export function CxProductHandoff({ group }: { group: CaseFinding }) {
  const { diagnosis, productWorkItem, bugBuild, productHandoffError } = group
  const build = bugBuild && BUILD_LABEL[bugBuild.state]
  return (
    <>
      {diagnosis === 'suspected_bug' && <p className={styles.quiet}>Suspected bug, not verified</p>}
      {productWorkItem && (
        <div className={styles.card}>
          <span className={styles.quiet}>
            {diagnosis === 'verified_bug' ? 'Verified bug' : 'Product opportunity'}
          </span>
          <Link to={`/product/${encodeURIComponent(productWorkItem.id)}`}>{productWorkItem.title}</Link>
          {bugBuild && (
            <span className={styles.quiet}>
              {bugBuild.route ? <Link to={bugBuild.route}>{build}</Link> : build}
              {bugBuild.note && ` · ${bugBuild.note}`}
            </span>
          )}
        </div>
      )}
      {productHandoffError && (
        <div className={styles.card} data-fault="">
          <b>Product handoff failed</b>
          <span>{productHandoffError}</span>
        </div>
      )}
    </>
  )
}
