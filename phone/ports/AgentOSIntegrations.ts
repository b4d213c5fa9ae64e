export interface AgentOSIntegrations {
  /** The note reaches the user as a text document. Returns its file name. */
  createNote(title: string, content: string): Promise<string>;
  /** Rings when the time is up, also after a restart. Returns the id of its notice. */
  setTimer(seconds: number, label: string): Promise<string>;
}
