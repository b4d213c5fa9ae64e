export interface AgentOSIntegrations {
  /** The note reaches the user as a text document. */
  createNote(title: string, content: string): Promise<void>;
  /** Rings when the time is up, also after a restart. */
  setTimer(seconds: number, label: string): Promise<void>;
}
