import { Navigate } from 'react-router'

/** Folders and tools are connected from the setup page and the settings; older links still lead here. */
export const ConnectSources = () => <Navigate to="/setup" replace />
