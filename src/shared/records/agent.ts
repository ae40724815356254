/** A persona that talks to the learner. An empty `voice` follows the speech settings. */
export interface Agent {
  id: number;
  name: string;
  persona: string;
  voice: string;
}

export type AgentInput = Omit<Agent, 'id'>;
