/** The first of the wanted projects that is there; without any, the first of all. */
export const projectToOpen = <Project extends { id: string }>(
  projects: readonly Project[],
  ...wanted: (string | null | undefined)[]
): Project | undefined =>
  wanted.flatMap(id => projects.find(project => project.id === id) ?? [])[0] ?? projects[0]
