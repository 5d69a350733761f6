// The schema of the records, step by step. Founders have folders written by each of them: a step is never edited,
// only followed by a new one. `user_version` in the file counts the steps it has taken.
export const MIGRATIONS = [
  `
  CREATE TABLE accounts (
    id TEXT PRIMARY KEY, email TEXT NOT NULL UNIQUE, name TEXT NOT NULL DEFAULT '', timezone TEXT,
    created_at TEXT NOT NULL
  );
  CREATE TABLE sign_in_codes (
    email TEXT PRIMARY KEY, salt TEXT NOT NULL, code_hash TEXT, expires_at TEXT NOT NULL,
    tries INTEGER NOT NULL, sent INTEGER NOT NULL, first_sent_at TEXT NOT NULL
  );
  CREATE TABLE sessions (
    id TEXT PRIMARY KEY, account_id TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE,
    secret_hash TEXT NOT NULL, previous_hash TEXT, previous_until TEXT,
    rotated_at TEXT NOT NULL, created_at TEXT NOT NULL, expires_at TEXT NOT NULL
  );

  CREATE TABLE workspaces (
    id TEXT PRIMARY KEY, owner_id TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE,
    slug TEXT NOT NULL, name TEXT NOT NULL, logo BLOB, setup_completed_at TEXT, created_at TEXT NOT NULL,
    UNIQUE (owner_id, slug)
  );
  CREATE TABLE visual_languages (
    workspace_id TEXT PRIMARY KEY REFERENCES workspaces ON DELETE CASCADE,
    revision TEXT NOT NULL, language TEXT NOT NULL, stored_at TEXT NOT NULL
  );

  CREATE TABLE conversations (
    id TEXT PRIMARY KEY, workspace_id TEXT NOT NULL REFERENCES workspaces ON DELETE CASCADE,
    kind TEXT NOT NULL CHECK (kind IN ('mission', 'build')),
    surface TEXT, title TEXT, objective TEXT NOT NULL, outcome TEXT, summary TEXT,
    stage TEXT NOT NULL DEFAULT 'Discovering',
    engine TEXT NOT NULL, model TEXT NOT NULL, effort TEXT, device TEXT NOT NULL DEFAULT 'desktop',
    working_directory TEXT, build_working_directory TEXT, agent_session TEXT,
    contract TEXT, contract_approved_at TEXT, non_goals TEXT NOT NULL DEFAULT '[]', closing_review TEXT,
    intake_completed_at TEXT,
    initiative_id TEXT REFERENCES conversations ON DELETE CASCADE, task_id TEXT, completed_at TEXT,
    diff TEXT NOT NULL DEFAULT '', activity TEXT NOT NULL DEFAULT '[]',
    created_at TEXT NOT NULL, updated_at TEXT NOT NULL
  );
  CREATE INDEX conversations_of_workspace ON conversations (workspace_id, kind, updated_at DESC);
  CREATE INDEX builds_of_initiative ON conversations (initiative_id) WHERE initiative_id IS NOT NULL;

  CREATE TABLE messages (
    id TEXT PRIMARY KEY, workspace_id TEXT NOT NULL REFERENCES workspaces ON DELETE CASCADE,
    conversation_id TEXT NOT NULL REFERENCES conversations ON DELETE CASCADE,
    role TEXT NOT NULL, user_id TEXT, content TEXT NOT NULL, media_ids TEXT NOT NULL DEFAULT '[]',
    run_id TEXT, queued INTEGER NOT NULL DEFAULT 0, created_at TEXT NOT NULL, updated_at TEXT NOT NULL
  );
  CREATE INDEX messages_of_conversation ON messages (conversation_id, role, created_at);
  CREATE TABLE runs (
    id TEXT PRIMARY KEY, workspace_id TEXT NOT NULL REFERENCES workspaces ON DELETE CASCADE,
    conversation_id TEXT NOT NULL REFERENCES conversations ON DELETE CASCADE,
    engine TEXT NOT NULL, model TEXT NOT NULL, trigger_source TEXT, status TEXT NOT NULL,
    exit_reason TEXT, error TEXT, device_id TEXT, created_at TEXT NOT NULL, finished_at TEXT
  );
  CREATE INDEX runs_of_conversation ON runs (conversation_id, created_at);
  CREATE INDEX runs_of_workspace ON runs (workspace_id, created_at);
  CREATE INDEX open_runs ON runs (conversation_id) WHERE finished_at IS NULL;
  CREATE INDEX open_runs_of_workspace ON runs (workspace_id, status) WHERE finished_at IS NULL;
  CREATE TABLE conversation_events (
    id TEXT PRIMARY KEY, workspace_id TEXT NOT NULL REFERENCES workspaces ON DELETE CASCADE,
    conversation_id TEXT NOT NULL REFERENCES conversations ON DELETE CASCADE,
    type TEXT NOT NULL, title TEXT NOT NULL, description TEXT, tool_name TEXT,
    resource_type TEXT, resource_id TEXT, metadata TEXT NOT NULL DEFAULT '{}', created_at TEXT NOT NULL
  );
  CREATE INDEX events_of_conversation ON conversation_events (conversation_id, created_at);
  CREATE TABLE links (
    workspace_id TEXT NOT NULL REFERENCES workspaces ON DELETE CASCADE,
    conversation_id TEXT NOT NULL REFERENCES conversations ON DELETE CASCADE,
    kind TEXT NOT NULL, ref TEXT NOT NULL, title TEXT, metadata TEXT NOT NULL DEFAULT '{}',
    created_at TEXT NOT NULL, PRIMARY KEY (conversation_id, kind, ref)
  );
  CREATE INDEX links_of_workspace ON links (workspace_id);

  CREATE TABLE work_items (
    id TEXT PRIMARY KEY, workspace_id TEXT NOT NULL REFERENCES workspaces ON DELETE CASCADE,
    mission_id TEXT REFERENCES conversations ON DELETE CASCADE,
    parent_id TEXT, status TEXT NOT NULL, document TEXT NOT NULL, locked INTEGER NOT NULL DEFAULT 0,
    created_at TEXT NOT NULL, updated_at TEXT NOT NULL
  );
  CREATE INDEX work_of_mission ON work_items (mission_id, status);
  CREATE INDEX work_of_workspace ON work_items (workspace_id, mission_id, status);
  CREATE INDEX work_below ON work_items (parent_id);

  CREATE TABLE actions (
    id TEXT PRIMARY KEY, workspace_id TEXT NOT NULL REFERENCES workspaces ON DELETE CASCADE,
    mission_id TEXT REFERENCES conversations ON DELETE CASCADE,
    type TEXT NOT NULL, risk TEXT NOT NULL, payload TEXT NOT NULL, action_hash TEXT NOT NULL,
    status TEXT NOT NULL, failure TEXT, rejection_reason TEXT, result_summary TEXT,
    created_at TEXT NOT NULL, decided_at TEXT
  );
  CREATE INDEX pending_actions ON actions (workspace_id, created_at) WHERE status = 'Pending';
  CREATE INDEX actions_of_mission ON actions (mission_id, status);
  CREATE TABLE prompts (
    id TEXT PRIMARY KEY, workspace_id TEXT NOT NULL REFERENCES workspaces ON DELETE CASCADE,
    conversation_id TEXT NOT NULL REFERENCES conversations ON DELETE CASCADE,
    run_id TEXT NOT NULL REFERENCES runs ON DELETE CASCADE,
    kind TEXT NOT NULL, tool_name TEXT NOT NULL, input TEXT NOT NULL,
    decision TEXT, answer TEXT, created_at TEXT NOT NULL, answered_at TEXT
  );
  CREATE INDEX open_prompts ON prompts (conversation_id) WHERE answered_at IS NULL;
  CREATE INDEX open_prompts_of_workspace ON prompts (workspace_id) WHERE answered_at IS NULL;
  CREATE TABLE design_jobs (
    id TEXT PRIMARY KEY, workspace_id TEXT NOT NULL REFERENCES workspaces ON DELETE CASCADE,
    mission_id TEXT NOT NULL REFERENCES conversations ON DELETE CASCADE,
    title TEXT NOT NULL, prompt TEXT NOT NULL, reference_context TEXT, previous_job_id TEXT,
    status TEXT NOT NULL, summary TEXT, failure TEXT, project_id TEXT, handoff TEXT, result TEXT,
    device_id TEXT, created_at TEXT NOT NULL, updated_at TEXT NOT NULL
  );
  CREATE INDEX designs_of_mission ON design_jobs (mission_id, created_at);
  CREATE INDEX designs_of_workspace ON design_jobs (workspace_id, status);

  CREATE TABLE artifacts (
    id TEXT PRIMARY KEY, workspace_id TEXT NOT NULL REFERENCES workspaces ON DELETE CASCADE,
    title TEXT NOT NULL, type TEXT NOT NULL, tags TEXT NOT NULL DEFAULT '[]', version_id TEXT NOT NULL,
    created_at TEXT NOT NULL, updated_at TEXT NOT NULL
  );
  CREATE INDEX artifacts_of_workspace ON artifacts (workspace_id, created_at);
  CREATE TABLE artifact_versions (
    id TEXT PRIMARY KEY, workspace_id TEXT NOT NULL REFERENCES workspaces ON DELETE CASCADE,
    artifact_id TEXT NOT NULL REFERENCES artifacts ON DELETE CASCADE,
    content TEXT NOT NULL, content_hash TEXT NOT NULL, source TEXT NOT NULL, created_at TEXT NOT NULL
  );
  CREATE INDEX versions_of_artifact ON artifact_versions (artifact_id, created_at);

  CREATE TABLE notifications (
    id TEXT PRIMARY KEY, workspace_id TEXT NOT NULL REFERENCES workspaces ON DELETE CASCADE,
    kind TEXT NOT NULL, title TEXT NOT NULL, body TEXT NOT NULL, route TEXT NOT NULL, waits_for TEXT,
    created_at TEXT NOT NULL, read_at TEXT
  );
  CREATE INDEX notifications_of_workspace ON notifications (workspace_id, created_at);
  CREATE INDEX unread_notifications ON notifications (workspace_id, waits_for) WHERE read_at IS NULL;
  CREATE TABLE uploads (
    key TEXT PRIMARY KEY, workspace_id TEXT NOT NULL REFERENCES workspaces ON DELETE CASCADE,
    mime_type TEXT NOT NULL, bytes INTEGER NOT NULL, created_at TEXT NOT NULL
  );
  CREATE TABLE media (
    id TEXT PRIMARY KEY, workspace_id TEXT NOT NULL REFERENCES workspaces ON DELETE CASCADE,
    storage_key TEXT NOT NULL REFERENCES uploads, title TEXT NOT NULL, description TEXT,
    mime_type TEXT NOT NULL, created_at TEXT NOT NULL
  );
  CREATE INDEX media_of_workspace ON media (workspace_id);
  CREATE TABLE plan_usage (
    account_id TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE, engine TEXT NOT NULL,
    windows TEXT NOT NULL, read_at TEXT NOT NULL, PRIMARY KEY (account_id, engine)
  );

  CREATE TABLE request_keys (
    workspace_id TEXT NOT NULL REFERENCES workspaces ON DELETE CASCADE,
    procedure TEXT NOT NULL, key TEXT NOT NULL, answer TEXT NOT NULL, created_at TEXT NOT NULL,
    PRIMARY KEY (workspace_id, procedure, key)
  );
  CREATE TABLE changes (
    seq INTEGER PRIMARY KEY AUTOINCREMENT, workspace_id TEXT NOT NULL REFERENCES workspaces ON DELETE CASCADE,
    entity TEXT NOT NULL, record_id TEXT, mission_id TEXT, created_at TEXT NOT NULL
  );
  CREATE INDEX changes_of_workspace ON changes (workspace_id, seq);
  `,
  `
  CREATE INDEX messages_of_run ON messages (run_id);
  CREATE INDEX prompts_of_run ON prompts (run_id);
  CREATE INDEX prompts_of_conversation ON prompts (conversation_id);
  CREATE INDEX media_of_upload ON media (storage_key);
  `,
  `
  CREATE TABLE conversations_by_room (
    id TEXT PRIMARY KEY, workspace_id TEXT NOT NULL REFERENCES workspaces ON DELETE CASCADE,
    kind TEXT NOT NULL, title TEXT, objective TEXT NOT NULL, outcome TEXT, summary TEXT,
    stage TEXT NOT NULL DEFAULT 'Discovering',
    engine TEXT NOT NULL, model TEXT NOT NULL, effort TEXT, device TEXT NOT NULL DEFAULT 'desktop',
    working_directory TEXT, build_working_directory TEXT, agent_session TEXT,
    contract TEXT, contract_approved_at TEXT, non_goals TEXT NOT NULL DEFAULT '[]', closing_review TEXT,
    intake_completed_at TEXT,
    initiative_id TEXT REFERENCES conversations ON DELETE CASCADE, task_id TEXT, completed_at TEXT,
    diff TEXT NOT NULL DEFAULT '', activity TEXT NOT NULL DEFAULT '[]',
    created_at TEXT NOT NULL, updated_at TEXT NOT NULL
  );
  INSERT INTO conversations_by_room (
    rowid, id, workspace_id, kind, title, objective, outcome, summary, stage, engine, model, effort, device,
    working_directory, build_working_directory, agent_session, contract, contract_approved_at, non_goals,
    closing_review, intake_completed_at, initiative_id, task_id, completed_at, diff, activity, created_at, updated_at
  ) SELECT
    rowid, id, workspace_id, CASE
      WHEN kind = 'build' THEN 'build' WHEN surface = 'company_setup' THEN 'setup'
      WHEN surface = 'company_discussion' THEN 'discussion' WHEN surface = 'growth' THEN 'growth'
      ELSE 'initiative' END,
    title, objective, outcome, summary, stage, engine, model, effort, device,
    working_directory, build_working_directory, agent_session, contract, contract_approved_at, non_goals,
    closing_review, intake_completed_at, initiative_id, task_id, completed_at, diff, activity, created_at, updated_at
  FROM conversations;
  DROP TABLE conversations;
  ALTER TABLE conversations_by_room RENAME TO conversations;
  CREATE INDEX conversations_of_workspace ON conversations (workspace_id, kind, updated_at DESC);
  CREATE INDEX builds_of_initiative ON conversations (initiative_id) WHERE initiative_id IS NOT NULL;
  `,
  `
  -- Whether the agent took in what the founder said; the next turn repeats what it did not.
  ALTER TABLE messages ADD COLUMN heard INTEGER NOT NULL DEFAULT 0;
  UPDATE messages SET heard = 1 WHERE queued = 0;
  CREATE INDEX unheard_messages ON messages (conversation_id) WHERE heard = 0 AND role = 'User';
  ALTER TABLE conversations ADD COLUMN agent_session_device TEXT;
  `,
  `
  ALTER TABLE work_items ADD COLUMN source_discussion_id TEXT;
  ALTER TABLE work_items ADD COLUMN is_task INTEGER NOT NULL DEFAULT 1;
  DROP INDEX work_of_workspace;
  CREATE INDEX work_of_workspace ON work_items (workspace_id);
  CREATE INDEX tasks_of_workspace ON work_items (workspace_id, mission_id, status) WHERE is_task = 1;
  ALTER TABLE workspaces ADD COLUMN working_directories TEXT NOT NULL DEFAULT '[]';
  UPDATE workspaces SET working_directories = (
    SELECT json_group_array(folder) FROM (
      SELECT working_directory AS folder FROM conversations
      WHERE workspace_id = workspaces.id AND working_directory IS NOT NULL
      GROUP BY working_directory ORDER BY min(conversations.rowid)
    )
  );
  `,
  `
  CREATE TABLE executions (
    id TEXT PRIMARY KEY, workspace_id TEXT NOT NULL REFERENCES workspaces ON DELETE CASCADE,
    action_id TEXT NOT NULL REFERENCES actions ON DELETE CASCADE,
    state TEXT NOT NULL, attempts INTEGER NOT NULL DEFAULT 0, summary TEXT NOT NULL DEFAULT '', outcome TEXT,
    resolved_by TEXT, created_at TEXT NOT NULL, updated_at TEXT NOT NULL
  );
  CREATE INDEX executions_of_action ON executions (action_id);
  CREATE INDEX open_executions ON executions (state) WHERE state IN ('queued', 'running');
  `,
  `
  -- What happened first is told by the rows' own order, which no clock can turn round.
  ALTER TABLE conversations ADD COLUMN changed INTEGER NOT NULL DEFAULT 0;
  UPDATE conversations SET changed = placed.place FROM (
    SELECT rowid AS row, row_number() OVER (ORDER BY updated_at, rowid) AS place FROM conversations
  ) placed WHERE conversations.rowid = placed.row;
  CREATE INDEX conversations_by_change ON conversations (changed);
  DROP INDEX conversations_of_workspace;
  CREATE INDEX conversations_of_workspace ON conversations (workspace_id, changed, kind);
  DROP INDEX messages_of_conversation;
  CREATE INDEX messages_of_conversation ON messages (conversation_id, role);
  DROP INDEX runs_of_conversation;
  CREATE INDEX runs_of_conversation ON runs (conversation_id);
  DROP INDEX runs_of_workspace;
  CREATE INDEX runs_of_workspace ON runs (workspace_id);
  DROP INDEX events_of_conversation;
  CREATE INDEX events_of_conversation ON conversation_events (conversation_id);
  DROP INDEX designs_of_mission;
  CREATE INDEX designs_of_mission ON design_jobs (mission_id);
  DROP INDEX artifacts_of_workspace;
  CREATE INDEX artifacts_of_workspace ON artifacts (workspace_id);
  DROP INDEX notifications_of_workspace;
  CREATE INDEX notifications_of_workspace ON notifications (workspace_id);
  DROP INDEX pending_actions;
  CREATE INDEX pending_actions ON actions (workspace_id) WHERE status = 'Pending';
  `,
  `
  ALTER TABLE runs ADD COLUMN receipt TEXT NOT NULL DEFAULT '[]';
  ALTER TABLE runs ADD COLUMN tokens TEXT;
  ALTER TABLE conversations ADD COLUMN forgotten INTEGER NOT NULL DEFAULT 0;
  `,
  // Codes live ten minutes: those of the former kind are not worth keeping.
  `
  DROP TABLE sign_in_codes;
  CREATE TABLE sign_in_codes (
    email TEXT NOT NULL, asker TEXT NOT NULL, code_hash TEXT, expires_at TEXT NOT NULL,
    tries INTEGER NOT NULL, sent INTEGER NOT NULL, first_sent_at TEXT NOT NULL, PRIMARY KEY (email, asker)
  );
  CREATE TABLE known_askers (email TEXT NOT NULL, asker TEXT NOT NULL, PRIMARY KEY (email, asker));
  `,
  `
  ALTER TABLE artifact_versions ADD COLUMN reason TEXT;
  UPDATE artifacts SET type = 'studio_design_handoff' WHERE type = 'design';
  `,
  `ALTER TABLE artifacts ADD COLUMN section TEXT NOT NULL DEFAULT 'books'`,
  `
  CREATE TABLE automations (
    id TEXT PRIMARY KEY, workspace_id TEXT NOT NULL REFERENCES workspaces ON DELETE CASCADE,
    config TEXT NOT NULL, enabled INTEGER NOT NULL, next_run_at TEXT, key_salt TEXT,
    created_at TEXT NOT NULL, updated_at TEXT NOT NULL
  );
  CREATE INDEX automations_of_workspace ON automations (workspace_id);
  CREATE INDEX due_automations ON automations (next_run_at) WHERE next_run_at IS NOT NULL;
  ALTER TABLE conversations ADD COLUMN automation_id TEXT REFERENCES automations ON DELETE CASCADE;
  CREATE INDEX runs_of_automation ON conversations (automation_id) WHERE automation_id IS NOT NULL;
  CREATE TABLE automation_events (
    id TEXT PRIMARY KEY, workspace_id TEXT NOT NULL REFERENCES workspaces ON DELETE CASCADE,
    automation_id TEXT NOT NULL REFERENCES automations ON DELETE CASCADE,
    idempotency_key TEXT NOT NULL, type TEXT NOT NULL, occurred_at TEXT NOT NULL, payload TEXT NOT NULL,
    conversation_id TEXT REFERENCES conversations ON DELETE CASCADE, created_at TEXT NOT NULL,
    UNIQUE (automation_id, idempotency_key)
  );
  CREATE INDEX waiting_events ON automation_events (automation_id) WHERE conversation_id IS NULL;
  CREATE INDEX events_of_run ON automation_events (conversation_id) WHERE conversation_id IS NOT NULL;
  CREATE TABLE briefs (
    id TEXT PRIMARY KEY, workspace_id TEXT NOT NULL REFERENCES workspaces ON DELETE CASCADE,
    cadence TEXT NOT NULL, text TEXT NOT NULL, created_at TEXT NOT NULL
  );
  CREATE INDEX briefs_of_workspace ON briefs (workspace_id);
  `,
  `ALTER TABLE briefs ADD COLUMN to_mail INTEGER NOT NULL DEFAULT 0`,
  `
  -- The founder's texts in place of shipped guidance; "company" is empty where one holds for all companies.
  CREATE TABLE operating_copies (
    artifact_id TEXT PRIMARY KEY REFERENCES artifacts ON DELETE CASCADE,
    account_id TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE, company TEXT NOT NULL, slug TEXT NOT NULL,
    UNIQUE (account_id, slug, company)
  );
  `,
  `
  -- Systems outside that the company connected. "secret" is sealed with the key beside the records.
  CREATE TABLE connections (
    id TEXT PRIMARY KEY, workspace_id TEXT NOT NULL REFERENCES workspaces ON DELETE CASCADE,
    kind TEXT NOT NULL, slug TEXT NOT NULL, configuration TEXT NOT NULL, secret TEXT, revision TEXT NOT NULL,
    last_check TEXT NOT NULL, created_at TEXT NOT NULL, UNIQUE (workspace_id, slug)
  );
  CREATE TABLE operations (
    id TEXT PRIMARY KEY, workspace_id TEXT NOT NULL REFERENCES workspaces ON DELETE CASCADE,
    connection_id TEXT NOT NULL REFERENCES connections ON DELETE CASCADE, key TEXT NOT NULL,
    version_id TEXT NOT NULL, definition TEXT NOT NULL, target TEXT NOT NULL, created_at TEXT NOT NULL,
    UNIQUE (connection_id, key)
  );
  CREATE INDEX operations_of_workspace ON operations (workspace_id);
  CREATE TABLE operation_preparations (
    id TEXT PRIMARY KEY, workspace_id TEXT NOT NULL REFERENCES workspaces ON DELETE CASCADE,
    version_id TEXT NOT NULL, document TEXT NOT NULL, expires_at TEXT NOT NULL,
    action_id TEXT REFERENCES actions ON DELETE CASCADE
  );
  CREATE INDEX preparations_of_workspace ON operation_preparations (workspace_id);
  `,
  `
  -- Numbers of the company that agents put on record, each with where it is from.
  CREATE TABLE metrics (
    id TEXT PRIMARY KEY, workspace_id TEXT NOT NULL REFERENCES workspaces ON DELETE CASCADE,
    definition TEXT NOT NULL, created_at TEXT NOT NULL
  );
  CREATE INDEX metrics_of_workspace ON metrics (workspace_id);
  CREATE TABLE readings (
    id TEXT PRIMARY KEY, workspace_id TEXT NOT NULL REFERENCES workspaces ON DELETE CASCADE,
    metric_id TEXT NOT NULL REFERENCES metrics ON DELETE CASCADE, value REAL NOT NULL, numerator REAL, denominator REAL,
    source TEXT NOT NULL, evidence_id TEXT, run_id TEXT,
    observed_at TEXT NOT NULL, created_at TEXT NOT NULL
  );
  CREATE INDEX readings_of_metric ON readings (metric_id, observed_at);
  CREATE INDEX readings_of_workspace ON readings (workspace_id);
  CREATE TABLE pinned_metrics (
    workspace_id TEXT NOT NULL REFERENCES workspaces ON DELETE CASCADE, metric_id TEXT NOT NULL,
    PRIMARY KEY (workspace_id, metric_id)
  );
  CREATE TABLE observation_checks (
    run_id TEXT PRIMARY KEY REFERENCES runs ON DELETE CASCADE,
    workspace_id TEXT NOT NULL REFERENCES workspaces ON DELETE CASCADE,
    automation_id TEXT NOT NULL REFERENCES automations ON DELETE CASCADE,
    kind TEXT NOT NULL, definition TEXT NOT NULL, readings TEXT NOT NULL, record TEXT
  );
  CREATE INDEX checks_of_observation ON observation_checks (automation_id);
  CREATE INDEX observations_of_mission ON automations (json_extract(config, '$.observation.missionId'));
  CREATE TABLE ads (
    id TEXT PRIMARY KEY, workspace_id TEXT NOT NULL REFERENCES workspaces ON DELETE CASCADE,
    mission_id TEXT REFERENCES conversations ON DELETE SET NULL, provider_ad_id TEXT, status TEXT NOT NULL,
    document TEXT NOT NULL, created_at TEXT NOT NULL, updated_at TEXT NOT NULL
  );
  CREATE INDEX ads_of_workspace ON ads (workspace_id);
  CREATE INDEX ads_of_mission ON ads (mission_id);
  `,
  `
  CREATE TABLE outcomes (
    id TEXT PRIMARY KEY, workspace_id TEXT NOT NULL REFERENCES workspaces ON DELETE CASCADE,
    mission_id TEXT NOT NULL REFERENCES conversations ON DELETE CASCADE,
    verdict TEXT NOT NULL, chosen TEXT NOT NULL, summary TEXT NOT NULL, created_at TEXT NOT NULL
  );
  CREATE INDEX outcomes_of_workspace ON outcomes (workspace_id);
  CREATE INDEX outcomes_of_mission ON outcomes (mission_id);

  CREATE TABLE sales_records (
    id TEXT PRIMARY KEY, workspace_id TEXT NOT NULL REFERENCES workspaces ON DELETE CASCADE,
    kind TEXT NOT NULL, document TEXT NOT NULL, created_at TEXT NOT NULL, updated_at TEXT NOT NULL
  );
  CREATE INDEX sales_of_workspace ON sales_records (workspace_id, kind);
  CREATE UNIQUE INDEX one_pipeline ON sales_records (workspace_id) WHERE kind = 'pipeline';
  INSERT INTO sales_records (id, workspace_id, kind, document, created_at, updated_at)
    SELECT lower(hex(randomblob(16))), id, 'pipeline', '{"revision":1,"stages":[{"id":"found","name":"Found"},{"id":"qualified","name":"Qualified"},{"id":"contacted","name":"Contacted"},{"id":"replied","name":"Replied"},{"id":"won","name":"Won"}],"lostReasons":[{"id":"not_a_fit","name":"Not a fit"},{"id":"no_response","name":"No response"}],"cadenceDays":[3,7,14],"fields":[],"goal":null}', created_at, created_at
    FROM workspaces;

  CREATE TABLE cases (
    id TEXT PRIMARY KEY, workspace_id TEXT NOT NULL REFERENCES workspaces ON DELETE CASCADE,
    title TEXT NOT NULL, customer_ref TEXT NOT NULL, topic TEXT NOT NULL, severity TEXT, source_status TEXT,
    state TEXT NOT NULL, outcome TEXT, revision INTEGER NOT NULL, reported_at TEXT NOT NULL, updated_at TEXT NOT NULL
  );
  CREATE INDEX cases_of_workspace ON cases (workspace_id, state, reported_at);
  CREATE TABLE case_messages (
    id TEXT PRIMARY KEY, workspace_id TEXT NOT NULL REFERENCES workspaces ON DELETE CASCADE,
    case_id TEXT NOT NULL REFERENCES cases ON DELETE CASCADE,
    author TEXT NOT NULL, content TEXT NOT NULL, written_at TEXT NOT NULL
  );
  CREATE INDEX messages_of_case ON case_messages (case_id, written_at);
  CREATE INDEX case_messages_of_workspace ON case_messages (workspace_id);
  ALTER TABLE conversations ADD COLUMN case_id TEXT REFERENCES cases ON DELETE SET NULL;
  CREATE INDEX runs_on_case ON conversations (case_id) WHERE case_id IS NOT NULL;
  `,
  `
  ALTER TABLE cases ADD COLUMN source TEXT;
  ALTER TABLE cases ADD COLUMN external_id TEXT;
  ALTER TABLE cases ADD COLUMN source_revision TEXT;
  ALTER TABLE cases ADD COLUMN synced_at TEXT;
  ALTER TABLE cases ADD COLUMN triage TEXT;
  ALTER TABLE cases ADD COLUMN check_back_at TEXT;
  CREATE UNIQUE INDEX case_of_source ON cases (workspace_id, source, external_id) WHERE external_id IS NOT NULL;
  CREATE INDEX cases_to_check_back ON cases (check_back_at) WHERE check_back_at IS NOT NULL;
  CREATE TABLE case_events (
    id TEXT PRIMARY KEY, workspace_id TEXT NOT NULL REFERENCES workspaces ON DELETE CASCADE,
    case_id TEXT NOT NULL REFERENCES cases ON DELETE CASCADE, kind TEXT NOT NULL, author TEXT NOT NULL,
    body TEXT NOT NULL, metadata TEXT NOT NULL, created_at TEXT NOT NULL
  );
  CREATE INDEX events_of_case ON case_events (case_id);
  CREATE INDEX case_events_of_workspace ON case_events (workspace_id);
  ALTER TABLE actions ADD COLUMN case_id TEXT REFERENCES cases ON DELETE SET NULL;
  CREATE INDEX actions_of_case ON actions (case_id) WHERE case_id IS NOT NULL;
  CREATE TABLE support_imports (
    workspace_id TEXT NOT NULL REFERENCES workspaces ON DELETE CASCADE, source TEXT NOT NULL,
    cursor TEXT, is_part_way INTEGER NOT NULL DEFAULT 0, initial_scan_done INTEGER NOT NULL DEFAULT 0,
    paused INTEGER NOT NULL DEFAULT 0, last_completed_at TEXT, last_error TEXT,
    PRIMARY KEY (workspace_id, source)
  );
  `,
  `
  ALTER TABLE work_items ADD COLUMN linear_issue_id TEXT;
  CREATE UNIQUE INDEX work_of_linear_issue ON work_items (workspace_id, linear_issue_id)
    WHERE linear_issue_id IS NOT NULL;
  `,
  `
  -- The sales agent talks about one record at a time.
  ALTER TABLE conversations ADD COLUMN sales_record_id TEXT REFERENCES sales_records ON DELETE CASCADE;
  CREATE UNIQUE INDEX talk_of_sales_record ON conversations (sales_record_id) WHERE sales_record_id IS NOT NULL;
  `,
  `
  ALTER TABLE ads ADD COLUMN action_id TEXT REFERENCES actions ON DELETE SET NULL;
  CREATE TABLE ad_spend (
    ad_id TEXT NOT NULL REFERENCES ads ON DELETE CASCADE,
    workspace_id TEXT NOT NULL REFERENCES workspaces ON DELETE CASCADE,
    day TEXT NOT NULL, cents INTEGER NOT NULL, PRIMARY KEY (ad_id, day)
  );
  CREATE INDEX spend_of_workspace ON ad_spend (workspace_id, day);
  INSERT INTO ad_spend (ad_id, workspace_id, day, cents)
    SELECT id, workspace_id, substr(created_at, 1, 10), json_extract(document, '$.spendCents') FROM ads
    WHERE json_extract(document, '$.spendCents') IS NOT NULL;
  CREATE TABLE ad_ceilings (
    workspace_id TEXT PRIMARY KEY REFERENCES workspaces ON DELETE CASCADE,
    currency TEXT NOT NULL, cents INTEGER NOT NULL, revision INTEGER NOT NULL
  );
  `,
  `
  CREATE TABLE video_projects (
    id TEXT PRIMARY KEY, workspace_id TEXT NOT NULL REFERENCES workspaces ON DELETE CASCADE,
    document TEXT NOT NULL, created_at TEXT NOT NULL, updated_at TEXT NOT NULL
  );
  CREATE INDEX videos_of_workspace ON video_projects (workspace_id);
  `,
  `
  ALTER TABLE executions ADD COLUMN due_at TEXT;
  CREATE TABLE social_posts (
    id TEXT PRIMARY KEY, workspace_id TEXT NOT NULL REFERENCES workspaces ON DELETE CASCADE,
    action_id TEXT NOT NULL REFERENCES actions ON DELETE CASCADE,
    revision INTEGER NOT NULL, deliveries TEXT NOT NULL, created_at TEXT NOT NULL
  );
  CREATE INDEX posts_of_workspace ON social_posts (workspace_id);
  CREATE UNIQUE INDEX post_of_action ON social_posts (action_id);
  `,
  `
  -- Builds that ended with their initiative stood as completed, though nothing had been finished.
  ALTER TABLE conversations ADD COLUMN cancelled_at TEXT;
  UPDATE conversations SET cancelled_at = completed_at, completed_at = NULL
  WHERE kind = 'build' AND completed_at IS NOT NULL AND 'stopped by close' =
    ifnull((SELECT ifnull(exit_reason, '') FROM runs WHERE conversation_id = conversations.id
      ORDER BY rowid DESC LIMIT 1), 'stopped by close');
  `,
  `
  -- What became of approved videos at fal. Its addresses are kept before anything else: they lead to what was paid for.
  CREATE TABLE generations (
    action_id TEXT PRIMARY KEY REFERENCES actions ON DELETE CASCADE,
    workspace_id TEXT NOT NULL REFERENCES workspaces ON DELETE CASCADE,
    state TEXT NOT NULL, request_id TEXT, status_url TEXT, response_url TEXT, error TEXT,
    media_id TEXT REFERENCES media ON DELETE SET NULL, submitted_at TEXT NOT NULL
  );
  CREATE INDEX generations_of_workspace ON generations (workspace_id, submitted_at);
  CREATE INDEX generations_under_way ON generations (state) WHERE state IN ('queued', 'running', 'saving');
  CREATE TABLE creative_policies (
    workspace_id TEXT PRIMARY KEY REFERENCES workspaces ON DELETE CASCADE, policy TEXT NOT NULL
  );
  `,
  `
  CREATE TABLE publishing (
    workspace_id TEXT PRIMARY KEY REFERENCES workspaces ON DELETE CASCADE,
    connection_id TEXT NOT NULL REFERENCES connections ON DELETE CASCADE,
    profile_id TEXT, accounts TEXT NOT NULL, selected TEXT NOT NULL, revision INTEGER NOT NULL
  );
  -- "look_at" is when the networks are asked next, "ended_at" when the last of them had answered.
  ALTER TABLE social_posts ADD COLUMN network_post_id TEXT;
  ALTER TABLE social_posts ADD COLUMN look_at TEXT;
  ALTER TABLE social_posts ADD COLUMN ended_at TEXT;
  UPDATE social_posts SET ended_at = (SELECT max(updated_at) FROM executions e
    WHERE e.action_id = social_posts.action_id AND e.state IN ('succeeded', 'failed'));
  CREATE INDEX posts_to_look_at ON social_posts (look_at) WHERE look_at IS NOT NULL;
  CREATE TABLE post_readings (
    post_id TEXT NOT NULL REFERENCES social_posts ON DELETE CASCADE, account_id TEXT NOT NULL, day INTEGER NOT NULL,
    workspace_id TEXT NOT NULL REFERENCES workspaces ON DELETE CASCADE,
    captured_at TEXT NOT NULL, metrics TEXT NOT NULL, PRIMARY KEY (post_id, account_id, day)
  );
  CREATE INDEX readings_of_posts ON post_readings (workspace_id);
  `,
  `
  -- Productions: each has a brief, and the id of the conversation in which its agent works.
  ALTER TABLE uploads ADD COLUMN seconds REAL;
  CREATE TABLE creative_runs (
    id TEXT PRIMARY KEY REFERENCES conversations ON DELETE CASCADE,
    workspace_id TEXT NOT NULL REFERENCES workspaces ON DELETE CASCADE,
    revision INTEGER NOT NULL, paused INTEGER NOT NULL, brief TEXT NOT NULL,
    selected_render_id TEXT, authorization_action_id TEXT REFERENCES actions ON DELETE SET NULL,
    program_id TEXT, mission_id TEXT REFERENCES conversations ON DELETE SET NULL,
    created_at TEXT NOT NULL, updated_at TEXT NOT NULL
  );
  CREATE INDEX creative_runs_of_workspace ON creative_runs (workspace_id, updated_at);
  ALTER TABLE video_projects ADD COLUMN run_id TEXT REFERENCES creative_runs ON DELETE SET NULL;
  CREATE INDEX candidates_of_run ON video_projects (run_id) WHERE run_id IS NOT NULL;
  CREATE TABLE creative_reviews (
    id TEXT PRIMARY KEY, workspace_id TEXT NOT NULL REFERENCES workspaces ON DELETE CASCADE,
    run_id TEXT NOT NULL REFERENCES creative_runs ON DELETE CASCADE, review TEXT NOT NULL
  );
  CREATE INDEX reviews_of_run ON creative_reviews (run_id);
  CREATE TABLE creative_renders (
    id TEXT PRIMARY KEY, workspace_id TEXT NOT NULL REFERENCES workspaces ON DELETE CASCADE,
    run_id TEXT NOT NULL REFERENCES creative_runs ON DELETE CASCADE,
    project_id TEXT NOT NULL REFERENCES video_projects ON DELETE CASCADE,
    project_version_id TEXT NOT NULL, document TEXT NOT NULL, status TEXT NOT NULL,
    media_id TEXT REFERENCES media ON DELETE SET NULL, review_id TEXT, error TEXT, device_id TEXT,
    created_at TEXT NOT NULL
  );
  CREATE INDEX renders_of_run ON creative_renders (run_id);
  `,
  `
  -- Who saves an agent names the revision that was on screen.
  ALTER TABLE automations ADD COLUMN revision INTEGER NOT NULL DEFAULT 1;
  `,
  `
  -- What only an initiative has stands beside its conversation.
  CREATE TABLE initiatives (
    id TEXT PRIMARY KEY REFERENCES conversations ON DELETE CASCADE,
    workspace_id TEXT NOT NULL REFERENCES workspaces ON DELETE CASCADE,
    contract TEXT, contract_approved_at TEXT, non_goals TEXT NOT NULL DEFAULT '[]', closing_review TEXT
  );
  CREATE INDEX initiatives_of_workspace ON initiatives (workspace_id);
  INSERT INTO initiatives (id, workspace_id, contract, contract_approved_at, non_goals, closing_review)
    SELECT id, workspace_id, contract, contract_approved_at, non_goals, closing_review FROM conversations
    WHERE contract IS NOT NULL OR non_goals <> '[]' OR closing_review IS NOT NULL;
  ALTER TABLE conversations DROP COLUMN contract;
  ALTER TABLE conversations DROP COLUMN contract_approved_at;
  ALTER TABLE conversations DROP COLUMN non_goals;
  ALTER TABLE conversations DROP COLUMN closing_review;
  `,
  `
  CREATE TABLE builds (
    id TEXT PRIMARY KEY REFERENCES conversations ON DELETE CASCADE,
    workspace_id TEXT NOT NULL REFERENCES workspaces ON DELETE CASCADE, diff TEXT NOT NULL
  );
  CREATE INDEX builds_of_workspace ON builds (workspace_id);
  INSERT INTO builds (id, workspace_id, diff) SELECT id, workspace_id, diff FROM conversations WHERE diff <> '';
  ALTER TABLE conversations DROP COLUMN diff;
  `,
  `
  -- A programme's slots: each is a production run, and later the post of its cut. Its cadence counts from the last one.
  CREATE TABLE content_formats (
    id TEXT PRIMARY KEY, workspace_id TEXT NOT NULL REFERENCES workspaces ON DELETE CASCADE,
    document TEXT NOT NULL, created_at TEXT NOT NULL
  );
  CREATE INDEX formats_of_workspace ON content_formats (workspace_id);
  CREATE TABLE content_programs (
    id TEXT PRIMARY KEY, workspace_id TEXT NOT NULL REFERENCES workspaces ON DELETE CASCADE,
    revision INTEGER NOT NULL, state TEXT NOT NULL, document TEXT NOT NULL,
    topic_cursor INTEGER NOT NULL DEFAULT 0, counts_from TEXT, created_at TEXT NOT NULL
  );
  CREATE INDEX programs_of_workspace ON content_programs (workspace_id);
  CREATE TABLE program_slots (
    run_id TEXT PRIMARY KEY REFERENCES creative_runs ON DELETE CASCADE,
    workspace_id TEXT NOT NULL REFERENCES workspaces ON DELETE CASCADE,
    program_id TEXT NOT NULL REFERENCES content_programs ON DELETE CASCADE, version_id TEXT NOT NULL,
    post_id TEXT REFERENCES social_posts ON DELETE SET NULL, refusal TEXT, created_at TEXT NOT NULL
  );
  CREATE INDEX slots_of_program ON program_slots (program_id);
  CREATE INDEX slots_without_post ON program_slots (run_id) WHERE post_id IS NULL AND refusal IS NULL;
  CREATE TABLE content_decisions (
    id TEXT PRIMARY KEY, workspace_id TEXT NOT NULL REFERENCES workspaces ON DELETE CASCADE,
    program_id TEXT NOT NULL REFERENCES content_programs ON DELETE CASCADE,
    revision INTEGER NOT NULL, status TEXT NOT NULL, document TEXT NOT NULL, created_at TEXT NOT NULL
  );
  CREATE INDEX decisions_of_program ON content_decisions (program_id);
  `,
  `
  CREATE TABLE inbox_threads (
    id TEXT PRIMARY KEY, workspace_id TEXT NOT NULL REFERENCES workspaces ON DELETE CASCADE,
    kind TEXT NOT NULL, account_id TEXT NOT NULL, external_id TEXT NOT NULL,
    listed TEXT NOT NULL, words TEXT NOT NULL, done_at TEXT,
    draft TEXT, draft_revision INTEGER NOT NULL DEFAULT 0, suggestion TEXT,
    lead_id TEXT REFERENCES sales_records ON DELETE SET NULL,
    case_id TEXT REFERENCES cases ON DELETE SET NULL, created_at TEXT NOT NULL
  );
  CREATE UNIQUE INDEX place_of_thread ON inbox_threads (workspace_id, account_id, kind, external_id);
  CREATE INDEX threads_of_lead ON inbox_threads (lead_id);
  CREATE INDEX threads_of_case ON inbox_threads (case_id);
  CREATE TABLE last_answers (
    workspace_id TEXT NOT NULL REFERENCES workspaces ON DELETE CASCADE,
    subject TEXT NOT NULL, answer TEXT NOT NULL, PRIMARY KEY (workspace_id, subject)
  );
  `,
  `
  -- A Build's task and its end belong to its own record, which every Build has from now on.
  ALTER TABLE builds ADD COLUMN task_id TEXT;
  ALTER TABLE builds ADD COLUMN completed_at TEXT;
  ALTER TABLE builds ADD COLUMN cancelled_at TEXT;
  INSERT OR IGNORE INTO builds (id, workspace_id, diff)
    SELECT id, workspace_id, '' FROM conversations WHERE kind = 'build' ORDER BY rowid;
  UPDATE builds SET (task_id, completed_at, cancelled_at) =
    (SELECT task_id, completed_at, cancelled_at FROM conversations c WHERE c.id = builds.id);
  CREATE INDEX builds_of_task ON builds (task_id) WHERE task_id IS NOT NULL;
  ALTER TABLE conversations DROP COLUMN task_id;
  ALTER TABLE conversations DROP COLUMN completed_at;
  ALTER TABLE conversations DROP COLUMN cancelled_at;
  `,
  `
  -- A device that is lost gives its cut back, but not for ever; and what an agent looked at is on record.
  ALTER TABLE creative_renders ADD COLUMN tries INTEGER NOT NULL DEFAULT 0;
  CREATE TABLE creative_inspections (
    id TEXT PRIMARY KEY, workspace_id TEXT NOT NULL REFERENCES workspaces ON DELETE CASCADE,
    run_id TEXT NOT NULL REFERENCES creative_runs ON DELETE CASCADE,
    media_id TEXT NOT NULL REFERENCES media ON DELETE CASCADE, at_seconds TEXT NOT NULL, created_at TEXT NOT NULL
  );
  CREATE INDEX inspections_of_run ON creative_inspections (run_id);
  `,
  `
  CREATE TABLE completed_intakes (
    id TEXT PRIMARY KEY REFERENCES conversations ON DELETE CASCADE,
    workspace_id TEXT NOT NULL REFERENCES workspaces ON DELETE CASCADE, completed_at TEXT NOT NULL
  );
  CREATE INDEX intakes_of_workspace ON completed_intakes (workspace_id);
  INSERT INTO completed_intakes (id, workspace_id, completed_at)
    SELECT id, workspace_id, intake_completed_at FROM conversations WHERE intake_completed_at IS NOT NULL;
  ALTER TABLE conversations DROP COLUMN intake_completed_at;
  `,
  `
  -- When an event was last told; those from before this column are older than any question for what is new.
  ALTER TABLE conversation_events ADD COLUMN told_at TEXT NOT NULL DEFAULT '';
  CREATE INDEX news_of_conversation ON conversation_events (conversation_id, told_at);
  `,
  `
  -- Agents find totals of a whole month as well as those of a day.
  ALTER TABLE readings ADD COLUMN days INTEGER NOT NULL DEFAULT 1;
  `,
  `
  -- Whoever orders a cut writes what is posted with it.
  ALTER TABLE creative_runs ADD COLUMN post_text TEXT;
  `,
  `
  -- Each conversation names the record that it is about in one column, whichever kind of room it is held in.
  -- A Build's folder needs no column beside the one in which every agent works.
  ALTER TABLE conversations ADD COLUMN subject_id TEXT;
  UPDATE conversations SET subject_id = ifnull(automation_id, sales_record_id),
    working_directory = ifnull(build_working_directory, working_directory);
  CREATE INDEX conversations_about ON conversations (subject_id) WHERE subject_id IS NOT NULL;
  CREATE TABLE investigations (
    id TEXT PRIMARY KEY REFERENCES conversations ON DELETE CASCADE,
    workspace_id TEXT NOT NULL REFERENCES workspaces ON DELETE CASCADE,
    case_id TEXT NOT NULL REFERENCES cases ON DELETE CASCADE
  );
  CREATE INDEX investigations_of_workspace ON investigations (workspace_id);
  CREATE INDEX investigations_of_case ON investigations (case_id);
  INSERT INTO investigations (id, workspace_id, case_id)
    SELECT id, workspace_id, case_id FROM conversations WHERE case_id IS NOT NULL ORDER BY rowid;
  DROP INDEX runs_of_automation;
  DROP INDEX runs_on_case;
  DROP INDEX talk_of_sales_record;
  ALTER TABLE conversations DROP COLUMN automation_id;
  ALTER TABLE conversations DROP COLUMN case_id;
  ALTER TABLE conversations DROP COLUMN sales_record_id;
  ALTER TABLE conversations DROP COLUMN build_working_directory;
  `,
  `
  -- What a design brought was kept twice. It stays as the version of a document, which "result" names.
  ALTER TABLE design_jobs DROP COLUMN handoff;
  `,
  `
  -- SQLite walks through a long text to reach the columns behind it, and every list of Builds did: it stands last now.
  ALTER TABLE builds RENAME COLUMN diff TO former;
  ALTER TABLE builds ADD COLUMN diff TEXT NOT NULL DEFAULT '';
  UPDATE builds SET diff = former;
  ALTER TABLE builds DROP COLUMN former;
  ALTER TABLE workspaces RENAME COLUMN logo TO former;
  ALTER TABLE workspaces ADD COLUMN logo BLOB;
  UPDATE workspaces SET logo = former;
  ALTER TABLE workspaces DROP COLUMN former;
  ALTER TABLE design_jobs RENAME COLUMN prompt TO former;
  ALTER TABLE design_jobs RENAME COLUMN reference_context TO former_context;
  ALTER TABLE design_jobs ADD COLUMN prompt TEXT NOT NULL DEFAULT '';
  ALTER TABLE design_jobs ADD COLUMN reference_context TEXT;
  UPDATE design_jobs SET prompt = former, reference_context = former_context;
  ALTER TABLE design_jobs DROP COLUMN former;
  ALTER TABLE design_jobs DROP COLUMN former_context;
  `,
  `
  -- When a message last became what a room shows of it, whoever changed it: rooms read only what came since. A reply
  -- also shows what its turn was given, once that turn is over, and only the last reply of the turn does.
  ALTER TABLE messages ADD COLUMN told_at TEXT NOT NULL DEFAULT '';
  CREATE INDEX news_of_talk ON messages (conversation_id, told_at);
  CREATE TRIGGER message_came AFTER INSERT ON messages BEGIN
    UPDATE messages SET told_at = (SELECT updated_at FROM conversations WHERE id = NEW.conversation_id)
      WHERE id = NEW.id OR id = (SELECT id FROM messages WHERE run_id = NEW.run_id AND role = 'Agent'
        AND rowid < NEW.rowid ORDER BY rowid DESC LIMIT 1);
  END;
  CREATE TRIGGER message_changed AFTER UPDATE OF content, media_ids, queued, run_id ON messages BEGIN
    UPDATE messages SET told_at = (SELECT updated_at FROM conversations WHERE id = NEW.conversation_id)
      WHERE id = NEW.id;
  END;
  CREATE TRIGGER receipt_changed AFTER UPDATE OF receipt, finished_at ON runs WHEN NEW.finished_at IS NOT NULL BEGIN
    UPDATE messages SET told_at = (SELECT updated_at FROM conversations WHERE id = NEW.conversation_id)
      WHERE id = (SELECT id FROM messages WHERE run_id = NEW.id AND role = 'Agent' ORDER BY rowid DESC LIMIT 1);
  END;
  -- And of a Build's changes only the part that differs from what they were.
  ALTER TABLE builds ADD COLUMN diff_told_at TEXT NOT NULL DEFAULT '';
  ALTER TABLE builds ADD COLUMN diff_before TEXT;
  `,
  `
  -- Agents linked documents of their own as measurements, which open where only saved readings do.
  UPDATE OR REPLACE links SET kind = 'discussion_note'
    WHERE kind = 'measurement' AND ref NOT IN (SELECT id FROM artifacts WHERE type = 'business_measurement');
  `,
  `
  -- Results by day, as spending is, so that both can be told of the same days. Of this month's the whole is known: it
  -- stands on the last day until the network is read again.
  ALTER TABLE ad_spend ADD COLUMN results REAL NOT NULL DEFAULT 0;
  UPDATE ad_spend SET results = ifnull((SELECT json_extract(document, '$.results') FROM ads WHERE id = ad_id), 0)
    WHERE day = (SELECT max(day) FROM ad_spend last WHERE last.ad_id = ad_spend.ad_id);
  UPDATE ads SET document = json_remove(document, '$.results');
  `,
  `
  CREATE INDEX sales_of_mission ON sales_records (json_extract(document, '$.missionId'));
  `,
  `
  -- An agent that ends its turn may say that it can't go on without the founder's words.
  ALTER TABLE runs ADD COLUMN waits_for_reply INTEGER NOT NULL DEFAULT 0;
  `,
  `
  -- Work names the discussion and the customer's case that it came from. Of a case it had only the run of its agent.
  UPDATE work_items SET source_discussion_id = (
    SELECT c.id FROM conversations c WHERE c.kind IN ('discussion', 'setup') AND (c.id = mission_id
      OR c.id IN (SELECT json_extract(value, '$.ref') FROM json_each(document, '$.evidence'))) LIMIT 1);
  UPDATE work_items SET document = json_set(document, '$.evidence', (
      SELECT json_group_array(json(CASE WHEN i.id IS NULL THEN e.value
        ELSE json_set(e.value, '$.kind', 'case', '$.ref', i.case_id) END))
      FROM json_each(document, '$.evidence') e
        LEFT JOIN investigations i ON i.id = json_extract(e.value, '$.ref')))
    WHERE EXISTS (SELECT 1 FROM json_each(document, '$.evidence') e
      JOIN investigations i ON i.id = json_extract(e.value, '$.ref'));
  `,
  `
  -- What the company runs on stands first in its library.
  UPDATE artifacts SET section = 'now' WHERE type = 'company_profile';
  `,
  `
  -- Films that a browser recorded had the length of their first piece. Each start measures those that have none.
  UPDATE uploads SET seconds = NULL WHERE mime_type LIKE 'video/%';
  `,
  `
  -- The board asks with each change which leads belong to initiatives. Few do, and each document would be read for it.
  CREATE INDEX sales_for_missions ON sales_records (workspace_id)
    WHERE json_extract(document, '$.missionId') IS NOT NULL;
  `,
  `
  -- What is under way may still be prepared when the founder takes it back.
  ALTER TABLE executions ADD COLUMN is_unwanted INTEGER NOT NULL DEFAULT 0;
  `,
  `
  -- Few words wait for a turn, and the clock asks for them all day.
  CREATE INDEX waiting_words ON messages (conversation_id) WHERE queued = 1;
  `,
  `
  -- A Build hears the answer to a change of the plan that it proposed.
  ALTER TABLE actions ADD COLUMN proposer_id TEXT;
  -- Builds went on waiting for their turn after their task was dropped, done or given to the founder.
  CREATE TEMP TABLE unwanted AS SELECT own.id, own.workspace_id, strftime('%Y-%m-%dT%H:%M:%fZ') AS at
    FROM builds own JOIN work_items t ON t.id = own.task_id
    WHERE own.completed_at IS NULL AND own.cancelled_at IS NULL
      AND NOT EXISTS (SELECT 1 FROM runs WHERE conversation_id = own.id)
      AND (NOT t.is_task OR t.status IN ('done', 'cancelled') OR t.document ->> 'executor' = 'founder');
  UPDATE builds SET cancelled_at = unwanted.at FROM unwanted WHERE unwanted.id = builds.id;
  INSERT INTO conversation_events (id, workspace_id, conversation_id, type, title, created_at)
    SELECT 'cancelled-' || id, workspace_id, id, 'build', 'Cancelled. Its task is no longer to be built.', at
    FROM unwanted;
  DROP TABLE unwanted;
  `,
  `
  -- Agents wrote a second profile beside the founder's and were told only that. The one that the founder edited last
  -- stays, else the newest; the others are documents like any other.
  CREATE TEMP TABLE told AS SELECT id FROM (SELECT a.id, row_number() OVER (PARTITION BY a.workspace_id ORDER BY
      (SELECT max(v.rowid) FROM artifact_versions v WHERE v.artifact_id = a.id AND v.source = 'founder') DESC,
      a.rowid DESC) AS place
    FROM artifacts a WHERE a.type = 'company_profile') WHERE place = 1;
  UPDATE artifacts SET type = 'document', section = 'books', title = substr(title, 1, 280) || ' (not in use)'
    WHERE type = 'company_profile' AND id NOT IN (SELECT id FROM told);
  DROP TABLE told;
  CREATE UNIQUE INDEX profile_of_workspace ON artifacts (workspace_id) WHERE type = 'company_profile';
  -- The version in which an agent left a text, from which it may go on without reading it again.
  CREATE TABLE left_versions (
    conversation_id TEXT NOT NULL REFERENCES conversations ON DELETE CASCADE, subject_id TEXT NOT NULL,
    version_id TEXT NOT NULL, PRIMARY KEY (conversation_id, subject_id)
  );
  `,
  `
  -- An agent that is off lets go of the events that wait for it.
  DELETE FROM automation_events WHERE conversation_id IS NULL
    AND automation_id IN (SELECT id FROM automations WHERE enabled = 0);
  `,
  `
  -- What was disconnected comes back as itself: agents that listened to it hear it again.
  CREATE TABLE former_connections (
    workspace_id TEXT NOT NULL REFERENCES workspaces ON DELETE CASCADE, slug TEXT NOT NULL, id TEXT NOT NULL,
    PRIMARY KEY (workspace_id, slug)
  );
  -- Those that were cut off listen to what customers write to now; where nothing is connected, to the next tool server.
  CREATE TEMP TABLE cut_off AS SELECT id, workspace_id, config ->> '$.connectionId' AS connection_id FROM automations
    WHERE connection_id IS NOT NULL AND connection_id NOT IN (SELECT id FROM connections);
  UPDATE automations SET config = json_set(config, '$.connectionId', found.id,
      '$.eventSource', 'cx:' || found.id) FROM (
      SELECT workspace_id, id, min(kind) FROM connections WHERE kind IN ('company-mcp', 'gmail') GROUP BY workspace_id
    ) found WHERE found.workspace_id = automations.workspace_id AND automations.id IN (SELECT id FROM cut_off);
  INSERT OR IGNORE INTO former_connections (workspace_id, slug, id) SELECT workspace_id, 'company-mcp', connection_id
    FROM cut_off WHERE workspace_id NOT IN (SELECT workspace_id FROM connections WHERE kind IN ('company-mcp', 'gmail'))
    ORDER BY rowid DESC;
  DROP TABLE cut_off;
  -- Which accounts were switched off is remembered while the networks are disconnected.
  CREATE TABLE kept_publishing (
    workspace_id TEXT PRIMARY KEY REFERENCES workspaces ON DELETE CASCADE, connection_id TEXT NOT NULL,
    profile_id TEXT, accounts TEXT NOT NULL, selected TEXT NOT NULL, revision INTEGER NOT NULL
  );
  INSERT INTO kept_publishing SELECT workspace_id, connection_id, profile_id, accounts, selected, revision
    FROM publishing;
  DROP TABLE publishing;
  ALTER TABLE kept_publishing RENAME TO publishing;
  `,
  `
  -- An answer that the support agent offers names the look that it is from, and the last message that it answers.
  UPDATE case_events SET metadata = json_object(
      'runId', (SELECT triage ->> '$.automationRunId' FROM cases WHERE id = case_id),
      'answers', (SELECT m.id FROM case_messages m WHERE m.case_id = case_events.case_id
        AND m.written_at <= case_events.created_at ORDER BY m.written_at DESC, m.rowid DESC LIMIT 1))
    WHERE kind = 'suggestion';
  `,
  `
  -- Work that begins by itself takes whichever agent tool is ready, unless somebody chose one.
  ALTER TABLE conversations ADD COLUMN tool_chosen INTEGER NOT NULL DEFAULT 1;
  UPDATE conversations SET tool_chosen = 0 WHERE kind = 'production';
  `,
  `
  -- A mailbox is the same however its address is typed. Where it was typed in two ways, the import that ran last goes on,
  -- and of the cases that came twice those of the other one stay by themselves.
  UPDATE connections SET configuration = json_set(configuration, '$.email', lower(configuration ->> '$.email'))
    WHERE kind = 'gmail';
  CREATE TEMP TABLE typed AS SELECT workspace_id, source, row_number() OVER (
      PARTITION BY workspace_id, lower(source) ORDER BY ifnull(last_completed_at, '') DESC) AS place
    FROM support_imports WHERE source LIKE 'mailto:%';
  UPDATE cases SET source = cases.source || ' (earlier)' FROM typed old JOIN typed last
      ON last.workspace_id = old.workspace_id AND lower(last.source) = lower(old.source) AND last.place = 1
    WHERE old.place > 1 AND cases.workspace_id = old.workspace_id AND cases.source = old.source
      AND EXISTS (SELECT 1 FROM cases twin WHERE twin.workspace_id = cases.workspace_id AND twin.source = last.source
        AND twin.external_id = cases.external_id);
  UPDATE cases SET source = lower(source) WHERE source LIKE 'mailto:%';
  DELETE FROM support_imports WHERE (workspace_id, source) IN (SELECT workspace_id, source FROM typed WHERE place > 1);
  UPDATE support_imports SET source = lower(source) WHERE source LIKE 'mailto:%';
  DROP TABLE typed;
  `,
  `
  -- Where no window can open, the application works for whoever is signed in in a browser, and as long as they are.
  ALTER TABLE sessions ADD COLUMN browser_id TEXT REFERENCES sessions ON DELETE CASCADE;
  `,
  `
  -- Work that was dropped with the task above it comes back with it.
  ALTER TABLE work_items ADD COLUMN dropped_from TEXT;
  `,
  `
  -- An agent waits for a while where its tool is out of its limit, signed out or gone.
  ALTER TABLE automations ADD COLUMN rests_until TEXT;
  `,
  `
  -- A new approval mode for videos applies to what is asked for from then on.
  ALTER TABLE creative_policies ADD COLUMN mode_since TEXT;
  `,
  `
  -- Each device that connects asks for the turns that ended for want of it.
  CREATE INDEX turns_without_device ON runs (conversation_id) WHERE exit_reason = 'device-gone';
  `,
  `
  -- A case that was made of a thread names it, and hears what is said there.
  UPDATE cases SET source = 'inbox', external_id = t.id FROM inbox_threads t WHERE t.case_id = cases.id;
  `,
  `
  -- What a run gave back, since its agent tool was away, is that run's again when the founder speaks there.
  ALTER TABLE automation_events ADD COLUMN given_back_by TEXT;
  `,
  `
  -- A scheduled post can be moved to another time at the publishing service.
  ALTER TABLE social_posts ADD COLUMN due_at TEXT;
  `,
  `
  -- What each Build was told to build, and where the founder's verdict found it. Of what was added after its last turn it
  -- hasn't heard.
  CREATE TABLE told_tasks (
    build_id TEXT NOT NULL REFERENCES builds ON DELETE CASCADE, task_id TEXT NOT NULL,
    is_outdated INTEGER NOT NULL DEFAULT 0, settled_from TEXT, PRIMARY KEY (build_id, task_id)
  );
  CREATE INDEX told_of_task ON told_tasks (task_id);
  INSERT INTO told_tasks (build_id, task_id) WITH RECURSIVE below (build_id, task_id) AS (
      SELECT id, task_id FROM builds WHERE task_id IS NOT NULL
      UNION SELECT build_id, t.id FROM below JOIN work_items t ON t.parent_id = below.task_id)
    SELECT build_id, task_id FROM below JOIN work_items t ON t.id = task_id
    WHERE t.created_at <= ifnull((SELECT finished_at FROM runs WHERE conversation_id = build_id ORDER BY rowid DESC), '~');
  -- An initiative that heard of a Build's end knows which turn that was.
  UPDATE conversation_events SET metadata = json_set(metadata, '$.runId', (SELECT r.id FROM runs r
      WHERE r.conversation_id = resource_id AND r.finished_at <= conversation_events.created_at ORDER BY r.rowid DESC))
    WHERE type = 'build_finished' AND resource_id IS NOT NULL;
  `,
  `
  -- What the founder began a conversation with isn't theirs to take back; their first answer to Quorvane's own words is.
  ALTER TABLE conversations ADD COLUMN opened_with TEXT;
  UPDATE conversations SET opened_with = (SELECT m.id FROM messages m
      WHERE m.conversation_id = conversations.id AND user_id IS NOT NULL ORDER BY m.rowid)
    WHERE kind IN ('initiative', 'growth', 'build', 'discussion');
  `,
  `
  -- A design that is tried again is the newest request, and only the device that then has it says what became of it.
  ALTER TABLE design_jobs ADD COLUMN attempt_id TEXT;
  ALTER TABLE design_jobs ADD COLUMN asked INTEGER NOT NULL DEFAULT 0;
  UPDATE design_jobs SET asked = rowid;
  CREATE INDEX asked_designs ON design_jobs (asked);
  `,
  `
  -- Words in a case name their writer, where the customer's name doesn't, and are found by the id and the thread that
  -- they have outside: a letter belongs where those do that it answers.
  ALTER TABLE case_messages ADD COLUMN writer TEXT;
  ALTER TABLE case_messages ADD COLUMN thread TEXT;
  ALTER TABLE case_messages ADD COLUMN outside_id TEXT AS (substr(id, 38)) VIRTUAL;
  CREATE INDEX case_messages_outside ON case_messages (outside_id);
  CREATE INDEX case_messages_in_thread ON case_messages (thread) WHERE thread IS NOT NULL;
  -- A letter that was sent may still have come back.
  UPDATE case_events SET body = 'The reply was sent.' WHERE kind = 'action_receipt' AND body = 'The reply was delivered.'
    AND case_id IN (SELECT id FROM cases WHERE source LIKE 'mailto:%');
  `,
  `
  -- A mailbox of Gmail is the same with other dots. Where it was typed in several ways, the import that ran last goes on,
  -- and cases that came twice stay by themselves.
  CREATE TEMP TABLE typed AS SELECT *, row_number() OVER (
      PARTITION BY workspace_id, one ORDER BY ifnull(last_completed_at, '') DESC) AS place
    FROM (SELECT workspace_id, source, last_completed_at,
        'mailto:' || replace(substr(name, 1, instr(name || '+', '+') - 1), '.', '') || '@gmail.com' AS one
      FROM (SELECT *, substr(source, 8, instr(source, '@') - 8) AS name FROM support_imports
        WHERE source LIKE 'mailto:%@gmail.com' OR source LIKE 'mailto:%@googlemail.com'));
  UPDATE OR IGNORE cases SET source = t.one FROM typed t
    WHERE t.place = 1 AND t.workspace_id = cases.workspace_id AND t.source = cases.source;
  UPDATE OR IGNORE cases SET source = t.one FROM typed t
    WHERE t.place > 1 AND t.workspace_id = cases.workspace_id AND t.source = cases.source;
  DELETE FROM support_imports WHERE (workspace_id, source) IN (SELECT workspace_id, source FROM typed WHERE place > 1);
  UPDATE support_imports SET source = t.one FROM typed t
    WHERE t.workspace_id = support_imports.workspace_id AND t.source = support_imports.source;
  DROP TABLE typed;
  `,
  `
  -- Every code that somebody unknown asks for lets them guess.
  CREATE TABLE codes_to_strangers (email TEXT NOT NULL, asker TEXT NOT NULL, sent_at TEXT NOT NULL);
  `,
  `
  -- A take that went out within an allowance is counted there. Of earlier ones their time alone tells it.
  CREATE TABLE allowed_takes (
    take_id TEXT PRIMARY KEY REFERENCES actions ON DELETE CASCADE,
    allowance_id TEXT NOT NULL REFERENCES actions ON DELETE CASCADE
  );
  CREATE INDEX takes_of_allowance ON allowed_takes (allowance_id);
  INSERT INTO allowed_takes SELECT take.id, allowance.id
    FROM creative_runs r JOIN actions allowance ON allowance.id = r.authorization_action_id
      JOIN actions take ON take.mission_id = r.id AND take.type = 'generate_media'
        AND take.decided_at >= allowance.decided_at;
  `,
  `
  -- A film that waits at fal until the founder lets Quorvane in again.
  ALTER TABLE generations ADD COLUMN shut_out_since TEXT;
  `,
  `
  -- The film of a series that its posts show: they follow once it is corrected.
  ALTER TABLE program_slots ADD COLUMN film_id TEXT;
  UPDATE program_slots SET film_id = ifnull(
      (SELECT c.media_id FROM social_posts p JOIN actions a ON a.id = p.action_id, json_each(a.payload, '$.intent.media') m
          JOIN creative_renders c ON c.media_id = m.value ->> 'mediaId' AND c.run_id = program_slots.run_id
        WHERE p.id = program_slots.post_id),
      (SELECT c.media_id FROM creative_runs r JOIN creative_renders c ON c.id = r.selected_render_id
        WHERE r.id = program_slots.run_id))
    WHERE post_id IS NOT NULL OR refusal IS NOT NULL;
  `,
  `
  -- Agents that wait for their tool say why, keep that a scheduled run is owed to them, and whether somebody chose the tool.
  ALTER TABLE automations ADD COLUMN rests_because TEXT;
  ALTER TABLE automations ADD COLUMN owes_run INTEGER NOT NULL DEFAULT 0;
  ALTER TABLE automations ADD COLUMN tool_chosen INTEGER NOT NULL DEFAULT 1;
  UPDATE automations SET rests_because = last.error, owes_run = next_run_at IS NOT NULL AND last.trigger_source = 'schedule'
    FROM (SELECT c.subject_id, r.error, r.trigger_source, r.exit_reason, max(r.rowid)
      FROM runs r JOIN conversations c ON c.id = r.conversation_id WHERE c.subject_id IS NOT NULL GROUP BY 1) last
    WHERE last.subject_id = automations.id AND last.exit_reason = 'tool-away' AND rests_until IS NOT NULL;
  UPDATE automations SET tool_chosen = 0 WHERE config ->> '$.engine' = 'claude' AND config ->> '$.model' = 'claude-opus-5-5'
    AND (config -> '$.library' IS NOT NULL OR config -> '$.support' IS NOT NULL OR config -> '$.brief' IS NOT NULL);
  `,
  `
  -- The failure of a design that its agent hasn't heard of yet names which one that was, and is taken back with it.
  UPDATE conversation_events SET resource_type = 'design', resource_id = failed.id
    FROM (SELECT m.id AS told, d.id, max(d.asked) FROM messages m JOIN design_jobs d ON d.mission_id = m.conversation_id
        AND m.content = 'Design failed: ' || d.title || '. ' || d.failure WHERE heard = 0 GROUP BY 1) failed
    WHERE conversation_events.id = failed.told AND type = 'design' AND resource_id IS NULL;
  `,
  `
  -- Only Builds went on by themselves once their device was back: what else broke off long ago was done otherwise since.
  UPDATE runs SET exit_reason = NULL
    WHERE exit_reason = 'device-gone' AND conversation_id NOT IN (SELECT id FROM builds);
  `,
  `
  -- What the company's tool server last said of each of its metrics, whoever looks at what. So far that was what somebody
  -- had looked at last.
  CREATE TABLE daily_numbers (
    workspace_id TEXT NOT NULL REFERENCES workspaces ON DELETE CASCADE, metric_id TEXT NOT NULL,
    asked_as TEXT NOT NULL, asked_at TEXT NOT NULL, answered TEXT NOT NULL, latest TEXT,
    PRIMARY KEY (workspace_id, metric_id)
  );
  WITH looks AS (
    SELECT a.workspace_id, a.created_at, v.content, row_number() OVER (PARTITION BY a.workspace_id
        ORDER BY min(julianday(v.content ->> '$.query.period.end'), julianday(a.created_at)) DESC, a.rowid DESC) AS nth
      FROM artifacts a JOIN artifact_versions v ON v.id = a.version_id
      WHERE a.type = 'business_measurement' AND a.tags NOT LIKE '%"evidence"%'
        AND coalesce(v.content -> '$.query.filters', '{}') = '{}')
  INSERT INTO daily_numbers SELECT workspace_id, metric_id, '', created_at, 'complete', latest FROM (
    SELECT workspace_id, r.value ->> '$.metricId' AS metric_id, created_at, min(nth),
        json_object('source', content -> '$.source', 'definition', json(d.value), 'period', content -> '$.query.period',
          'generatedAt', content ->> '$.result.generatedAt', 'reading', json(r.value)) AS latest
      FROM looks, json_each(content, '$.result.readings') r, json_each(content, '$.definitions') d
      WHERE nth <= 10 AND r.value ->> '$.metricId' = d.value ->> '$.id' AND d.value ->> '$.id' NOT IN (SELECT id FROM metrics)
        AND json_type(r.value, '$.value') IN ('integer', 'real')
      GROUP BY 1, 2);
  `,
  `
  -- Agents say which numbers are of one source. Of earlier ones nobody did, and their words tell.
  ALTER TABLE readings ADD COLUMN source_key TEXT NOT NULL DEFAULT '';
  UPDATE readings SET source_key = '~' || source;
  `,
  `
  -- Accounts that the founder switched off, also those that a network doesn't list for now.
  ALTER TABLE publishing ADD COLUMN switched_off TEXT NOT NULL DEFAULT '[]';
  UPDATE publishing SET switched_off = (SELECT json_group_array(value ->> '$.id') FROM json_each(accounts)
    WHERE value ->> '$.id' NOT IN (SELECT value FROM json_each(selected)));
  `,
  `
  -- The founder may be done in the inbox with what a customer said there, while the case that was made of it goes on.
  ALTER TABLE cases ADD COLUMN done_at TEXT;
  `,
  `
  -- Agents leave alone what the founder wrote to a lead. Nobody noted whose the present drafts are: those that came while an
  -- agent was at work are taken for an agent's.
  UPDATE sales_records SET document = json_set(lead.document, draft.fullkey || '.proposed',
      json_object('subject', ifnull(draft.value ->> '$.subject', ''), 'text', draft.value ->> '$.text'))
    FROM sales_records lead, json_each(lead.document, '$.activities') draft
    WHERE lead.id = sales_records.id AND lead.kind = 'lead' AND draft.value ->> '$.kind' = 'draft'
      AND EXISTS (SELECT 1 FROM runs WHERE workspace_id = lead.workspace_id AND created_at <= draft.value ->> '$.at'
        AND ifnull(finished_at, draft.value ->> '$.at') >= draft.value ->> '$.at');
  `,
  `
  -- Since when a metric of the tool server is read every day; earlier ones stood at home before that.
  ALTER TABLE daily_numbers ADD COLUMN since TEXT NOT NULL DEFAULT '';
  `,
  `
  -- Letters go to a colleague who answered for a lead only until the lead writes again. Of earlier ones only the words in the
  -- lead's history tell that nobody typed the address.
  UPDATE sales_records SET document = json_insert(document, told.fullkey || '.followedTo',
      substr(told.text, 15, instr(told.text, '. Messages go there now') - 15))
    FROM (SELECT lead.id, max(a.key), a.fullkey, a.value ->> '$.text' AS text
      FROM sales_records lead, json_each(lead.document, '$.activities') a
      WHERE lead.kind = 'lead' AND a.value ->> '$.kind' = 'stage'
        AND a.value ->> '$.text' LIKE 'Answered from %. Messages go there now%' GROUP BY lead.id) told
    WHERE told.id = sales_records.id;
  `,
  `
  -- Agents were told to say more of a source behind a comma, and mostly said when: "Stripe, charges of March 3". That is one
  -- source. Two accounts of one service stand beside each other, in one look or day after day.
  WITH named AS MATERIALIZED (
      SELECT id, metric_id, lower(trim(substr(source, 1, instr(source || ',', ',') - 1))) AS name, lower(source) AS words,
        days, substr(observed_at, 1, 10) AS day, julianday(observed_at) * 24 AS hour, run_id
      FROM readings WHERE source_key LIKE '~%'),
    accounts AS (
      SELECT one.metric_id, one.name FROM named one JOIN named other USING (metric_id, name, days, day)
      WHERE one.words > one.name AND one.words < other.words GROUP BY 1, 2, one.words, other.words
      HAVING count(DISTINCT day) > 1 OR max(one.run_id = other.run_id AND abs(one.hour - other.hour) < 1)),
    sources AS (
      SELECT metric_id, name FROM named GROUP BY 1, 2 HAVING count(DISTINCT words) > 1 EXCEPT SELECT * FROM accounts)
  UPDATE readings SET source_key = '=' || name FROM named JOIN sources USING (metric_id, name) WHERE named.id = readings.id;
  `,
  `
  -- A Build that the founder began alone kept its tasks as if it were an initiative. They stand alone, as it reads them now;
  -- its goals stay its own.
  UPDATE work_items SET mission_id = NULL, document = json_set(document, '$.missionId', NULL)
    WHERE document ->> '$.goal' IS NULL AND mission_id IN (SELECT id FROM conversations WHERE kind = 'build');
  `,
  `
  -- Whoever updated at once lost the goals of their Builds to the step before this one, as it was then. The log of changes
  -- tells whose they were.
  UPDATE work_items SET mission_id = known.mission_id, document = json_set(document, '$.missionId', known.mission_id)
    FROM (SELECT record_id, mission_id, max(seq) FROM changes WHERE entity = 'work_item'
      AND mission_id IN (SELECT id FROM conversations WHERE kind = 'build') GROUP BY record_id) known
    WHERE known.record_id = work_items.id AND work_items.mission_id IS NULL AND document ->> '$.goal' IS NOT NULL;
  `,
  `
  -- Nobody noted which days a founder chose for their leads: not the one on which the follow-up to their last message falls.
  -- Time zones, which nothing here knows, may move that by a day.
  UPDATE sales_records SET document = json_set(document, '$.chosenDay', NULL)
    FROM (SELECT lead.id, max(a.key), a.value ->> '$.kind' AS kind, date(a.value ->> '$.at') AS day,
        sum(a.value ->> '$.kind' = 'sent') AS touches, pipeline.document -> '$.cadenceDays' AS waits
      FROM sales_records lead JOIN sales_records pipeline USING (workspace_id), json_each(lead.document, '$.activities') a
      WHERE lead.kind = 'lead' AND pipeline.kind = 'pipeline' AND a.value ->> '$.kind' IN ('sent', 'reply')
      GROUP BY lead.id) last
    WHERE last.id = sales_records.id AND last.kind = 'sent' AND abs(julianday(document ->> '$.dueDate') - julianday(day)
      - ifnull(waits ->> (touches - 1), waits ->> '$[#-1]')) <= 1;
  -- After a reply, which made them due at once, any later day is the founder's.
  UPDATE sales_records SET document = json_set(document, '$.chosenDay', document ->> '$.dueDate')
    WHERE kind = 'lead' AND json_type(document, '$.chosenDay') IS NULL AND document ->> '$.dueDate' > date('now', 'localtime');
  `,
  `
  -- Only the words beside it told what “Rejected” stood for.
  ALTER TABLE actions ADD COLUMN ending TEXT;
  UPDATE actions SET ending = CASE
      WHEN result_summary IS NOT NULL
        OR rejection_reason IN ('Cancelled.', 'Cancelled, since its time had passed.') THEN 'taken back'
      WHEN rejection_reason = 'The initiative was closed.' THEN 'not needed' ELSE 'turned down' END
    WHERE status = 'Rejected';
  `,
  `
  -- What is posted with a film stands with the cut that it was written for. Of earlier ones only the last words are known.
  ALTER TABLE creative_renders ADD COLUMN post_text TEXT;
  UPDATE creative_renders SET post_text = (SELECT post_text FROM creative_runs WHERE id = run_id);
  ALTER TABLE creative_runs DROP COLUMN post_text;
  `,
  `
  -- What the company says in a case may leave whoever waits there without an answer, as where it asks a supplier.
  ALTER TABLE case_messages ADD COLUMN aside INTEGER NOT NULL DEFAULT 0;
  UPDATE case_messages SET aside = 1 WHERE author = 'support' AND writer IS NOT NULL;
  `,
  `
  -- Where else a film is posted is asked for each post that waits, and for each film of a series.
  CREATE INDEX posts_of_film ON actions (payload ->> '$.intent.media[0].mediaId') WHERE type = 'publish_social_post';
  CREATE INDEX cuts_of_film ON creative_renders (media_id);
  `,
  `
  -- A series’ post waited beside one that the founder had approved of the same film for the same account, until that was out.
  -- Now it gives way at once, which is over for these: for the accounts that are left, it is proposed anew.
  UPDATE actions SET status = 'Superseded', result_summary = 'Another post of this film took its place.',
      decided_at = strftime('%Y-%m-%dT%H:%M:%fZ')
    WHERE status = 'Pending' AND type = 'publish_social_post' AND payload ->> '$.reason' IS NOT NULL
      AND id IN (SELECT p.action_id FROM program_slots s JOIN social_posts p ON p.id = s.post_id)
      AND EXISTS (SELECT 1 FROM actions own, json_each(own.payload, '$.intent.destinations') there,
          json_each(actions.payload, '$.intent.destinations') here
        WHERE own.type = 'publish_social_post' AND own.status IN ('Approved', 'Executed')
          AND own.payload ->> '$.intent.media[0].mediaId' = actions.payload ->> '$.intent.media[0].mediaId'
          AND there.value ->> '$.accountId' = here.value ->> '$.accountId');
  UPDATE program_slots SET post_id = NULL WHERE post_id IN
    (SELECT p.id FROM social_posts p JOIN actions a ON a.id = p.action_id AND a.status = 'Superseded');
  UPDATE notifications SET read_at = strftime('%Y-%m-%dT%H:%M:%fZ')
    WHERE read_at IS NULL AND waits_for IN (SELECT id FROM actions WHERE status = 'Superseded');
  `,
  `
  -- Whoever got only a network’s own notice counted as answered, and waits from now on. Those of long ago would all do so at
  -- once.
  UPDATE inbox_threads SET done_at = words ->> '$[#-1].createdAt'
    WHERE kind = 'conversation' AND words ->> '$[#-1].direction' = 'out' AND words ->> '$[#-2].direction' = 'in'
      AND julianday(words ->> '$[#-1].createdAt') - julianday(words ->> '$[#-2].createdAt') < 15.0 / 86400
      AND julianday(words ->> '$[#-1].createdAt') < julianday('now') - 7;
  `,
  `
  -- A day that a founder chose beside that of the follow-up was taken for it, for fear of time zones. The others are those of
  -- the change itself, or end a wait that began with a message or a move.
  UPDATE sales_records SET document = json_set(document, '$.chosenDay', document ->> '$.dueDate')
    WHERE kind = 'lead' AND json_type(document, '$.chosenDay') = 'null'
      AND document ->> '$.dueDate' > date(updated_at, 'localtime')
      AND NOT EXISTS (SELECT 1 FROM sales_records pipeline, json_each(pipeline.document, '$.cadenceDays') wait,
          json_each(sales_records.document, '$.activities') began
        WHERE pipeline.workspace_id = sales_records.workspace_id AND pipeline.kind = 'pipeline'
          AND (began.value ->> '$.kind' = 'sent' OR (began.value ->> '$.kind' = 'stage' AND wait.key = 0))
          AND date(began.value ->> '$.at', 'localtime', wait.value || ' days') = sales_records.document ->> '$.dueDate');
  `,
  `
  -- The company’s words told, anew at each reading, whether somebody still waits for an answer. Now each question tells it of
  -- itself. Whoever had the last word waits on; under a post, so does each customer of the case whom no later answer reached.
  ALTER TABLE case_messages RENAME COLUMN aside TO settled;
  UPDATE case_messages SET settled = 1
    FROM (SELECT case_id, max(rowid) AS place, author FROM case_messages WHERE NOT settled GROUP BY case_id) last
    WHERE last.case_id = case_messages.case_id AND case_messages.rowid < last.place AND case_messages.author = 'customer'
      AND NOT (last.author = 'customer' AND EXISTS (
        SELECT 1 FROM (SELECT substr(case_messages.content, 1, instr(case_messages.content, ': ') - 1) AS name)
        JOIN cases c ON c.id = last.case_id AND instr(', ' || c.customer_ref || ', ', ', ' || name || ', ')
        JOIN inbox_threads t ON t.case_id = c.id AND t.kind = 'comments'
          AND (t.done_at IS NULL OR julianday(case_messages.written_at) > julianday(t.done_at))
        WHERE NOT EXISTS (SELECT 1 FROM case_messages said WHERE said.case_id = c.id AND said.author <> 'customer'
          AND said.rowid > case_messages.rowid
          AND (said.writer IS NULL OR instr(replace(said.writer, 'Support to ', ', ') || ', ', ', ' || name || ', ')))));
  -- Under a post, who wrote stood before their words.
  UPDATE case_messages SET writer = substr(content, 1, instr(content, ': ') - 1), content = substr(content, instr(content, ': ') + 2)
    WHERE author = 'customer' AND writer IS NULL AND instr(content, ': ')
      AND case_id IN (SELECT case_id FROM inbox_threads WHERE kind = 'comments');
  `,
  `
  -- Whoever wrote last under a post waited on by the step before, though they had been answered while somebody else waited.
  UPDATE case_messages SET settled = 1
    WHERE author = 'customer' AND NOT settled AND case_id IN (SELECT case_id FROM inbox_threads WHERE kind = 'comments')
      AND EXISTS (SELECT 1 FROM case_messages said WHERE said.case_id = case_messages.case_id AND said.author <> 'customer'
        AND said.rowid > case_messages.rowid
        AND instr(replace(said.writer, 'Support to ', ', ') || ', ', ', ' || case_messages.writer || ', '));
  `,
  `
  -- The founder's message that answered it.
  ALTER TABLE prompts ADD COLUMN said_in TEXT;
  `,
  `
  -- As the founder named it at setup, for agents to read.
  ALTER TABLE workspaces ADD COLUMN website TEXT;
  `,
  `
  -- News of an automation’s talk lead to its latest run, as all else does that leads there: by that they count as read.
  UPDATE notifications SET route = '/automations/runs/' || r.id FROM runs r
    WHERE route = '/automations/runs/' || r.conversation_id
      AND r.rowid = (SELECT max(rowid) FROM runs WHERE conversation_id = r.conversation_id);
  `,
  `
  -- What the customer’s letters call them, beside their address.
  ALTER TABLE cases ADD COLUMN customer_name TEXT;
  `,
]
