import { type Fields, isRecord } from './read-first.ts';
import { recordOrEmpty, responseRecord, standardDataRecord } from './reply-readers.ts';

/**
 * The list that a reply is about. The service sends it bare, under one of several names, or inside `data`; the readers
 * differ in where they look first.
 */
type List = readonly unknown[];

const asList = (value: unknown): List | undefined => (Array.isArray(value) ? value : undefined);

function listUnder(value: unknown, keys: readonly string[]): List | undefined {
  const fields = responseRecord(value);
  return keys.map((key) => asList(fields[key])).find((list) => list !== undefined);
}

const recordsOf = (list: List | undefined): Fields[] => (list ?? []).filter(isRecord);

/** Goes name by name, each first in `data` and then at the top level; a bare list comes last. */
export function objectRecordsFromPayload(reply: unknown, keys: readonly string[]): Fields[] {
  const data = standardDataRecord(reply);
  const lists = keys.map((key) => listUnder(data, [key]) ?? listUnder(reply, [key]));
  return recordsOf(lists.find((list) => list !== undefined) ?? asList(reply));
}

export function subaccountsFromResponse(reply: unknown): Fields[] {
  const keys = ['items', 'records', 'list', 'rows'];
  const { data } = responseRecord(reply);
  return recordsOf(asList(reply) ?? asList(data) ?? listUnder(data, keys) ?? listUnder(reply, keys));
}

export function historyItemsFromPayload(reply: unknown): Fields[] {
  return recordsOf(asList(reply) ?? listUnder(reply, ['items', 'records', 'list', 'rows', 'tasks', 'history']));
}

export function notificationItemsFromReply(reply: unknown): Fields[] {
  const keys = ['items', 'notifications', 'announcements', 'notices', 'messages'];
  return recordsOf(asList(reply) ?? listUnder(reply, keys) ?? listUnder(recordOrEmpty(reply).data, keys));
}

function templateList(reply: unknown): List | undefined {
  const keys = ['templates', 'items', 'records', 'list'];
  return listUnder(recordOrEmpty(reply).data, keys) ?? listUnder(reply, keys) ?? asList(reply);
}

export const templatesFromReply = (reply: unknown): Fields[] => recordsOf(templateList(reply));

/** An empty list says that there are no templates, a reply without one says nothing. */
export const hasTemplateList = (reply: unknown): boolean => templateList(reply) !== undefined;

/** The items stay as they are; the caller reads each one. */
export function listFromReply(reply: unknown, keys: readonly string[]): List {
  const { data } = responseRecord(reply);
  return asList(reply) ?? listUnder(reply, keys) ?? asList(data) ?? listUnder(data, keys) ?? [];
}
