/*
 * Measures what the agent's runtime needs to open a stored conversation, beside merely parsing the
 * same bytes. `prepare` builds the turns once, outside the measured time, and both sides use them:
 * `bare` pushes them through the parser, while `open` runs a whole runtime whose API answers from
 * memory. No network takes part, so what `own` costs beyond `bare` is the runtime's work and its
 * waiting for frames.
 */
import { createAgentRuntime } from '../../pages/agent/runtime/runtime.ts';
import { AgentEventStreamParser } from '../../pages/agent/stream/parse-events.ts';
import { beginAccountScope } from '../../pages/core/base/account-scope.ts';

/**
 * 8 turns of 625 events make the 5,000 in the measurement's name, which has to be changed along
 * with them.
 */
const turnCount = 8;
const eventsPerTurn = 625;
const chunkBytes = 65_536;

/** What opening a long conversation costs beside reading its events. The page does both on its one thread. */
export async function prepare() {
  const turns = Array.from({ length: turnCount }, (_, index) => storedTurn(`turn-${index}`));
  return {
    measurements: [
      { name: 'a conversation with 5,000 events opened', own: () => open(turns), bare: () => turns.map(parse) },
    ],
    async cleanUp() {},
  };
}

/** An answer in small pieces, with a step after every fifty. */
function storedTurn(id) {
  // `seq` runs from 1 to 625. The first event starts the message and the last ends the turn;
  // between them 50, 100 and so on up to 600 are 12 steps with three pictures each, and the other
  // 611 are text.
  const events = Array.from({ length: eventsPerTurn }, (_, index) => {
    const seq = index + 1;
    if (seq === 1) return { event: 'message.started', turn_id: id, seq, message_id: `answer-${id}` };
    if (seq === eventsPerTurn) return { event: 'done', turn_id: id, seq, reason: 'completed' };
    if (seq % 50 > 0) return { event: 'message.delta', turn_id: id, seq, text: '我先做三张' };
    const result_urls = Array.from({ length: 3 }, (_, place) => `https://media.example/${id}-${seq}-${place}.png`);
    return { event: 'tool.completed', turn_id: id, seq, call_id: `call-${seq}`, tool: 'image_generate', result_urls };
  });
  const text = events.map((event) => `event: ${event.event}\ndata: ${JSON.stringify(event)}\n\n`).join('');
  return { id, bytes: new TextEncoder().encode(text) };
}

function* chunksOf({ bytes }) {
  // The cuts fall at fixed places, so an event, or even the bytes of one Chinese character, may be
  // split between two chunks. The last chunk may be shorter.
  for (let at = 0; at < bytes.length; at += chunkBytes) yield bytes.subarray(at, at + chunkBytes);
}

function parse(turn) {
  const parser = new AgentEventStreamParser();
  for (const chunk of chunksOf(turn)) parser.push(chunk);
  return parser.finish();
}

/** Resolves once every answer and step is ready to be shown. */
async function open(turns) {
  const session = { access_token: 't', actor_user_id: 7 };
  beginAccountScope(session);
  const record = {
    id: 'c',
    messages: turns.map(({ id }) => ({ id: `answer-${id}`, role: 'assistant', content: '' })),
    turns: turns.map(({ id }) => ({
      turn_id: id,
      message_id: `answer-${id}`,
      status: 'done',
      latest_seq: eventsPerTurn,
    })),
  };
  const apiClient = {
    agentRuntimeJson: async (path) => (path.includes('?limit') ? { items: [record] } : record),
    agentRuntimeStream: async (path) => {
      const chunks = chunksOf(turns.find(({ id }) => path.includes(`/${id}/`)));
      return new Response(ReadableStream.from(chunks), { headers: { 'content-type': 'text/event-stream' } });
    },
  };
  const store = new Map();
  const agent = createAgentRuntime(
    { apiClient, session },
    {
      storage: { getItem: (key) => store.get(key) ?? null, setItem: (key, text) => store.set(key, text) },
      runStorage: { getItem: () => null },
      clock: { now: Date.now },
      // About one frame of a 60 Hz screen stands in for the browser's own timing.
      onFrame: (draw) => setTimeout(draw, 16),
      announceQuotaChange: () => {},
      localTools: {},
    },
  );
  const leave = agent.enter();
  await new Promise((opened) => {
    agent.view.subscribe(({ turns: shown }) => {
      // Seeing all eight turns isn't enough, since a turn may be shown before its events are read.
      // Each has to have reached event 625.
      if (shown.length === turnCount && shown.every(({ seq }) => seq === eventsPerTurn)) opened();
    });
  });
  leave();
}
