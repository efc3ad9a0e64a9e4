/** An ONNX model whose depth is the mean over a picture's colours: 1 x 3 x H x W in, 1 x H x W out. */
export function tinyDepthModel(): Uint8Array {
  const meanOverColours = message(
    text(1, 'picture'),
    text(2, 'depth'),
    text(4, 'ReduceMean'),
    part(5, text(1, 'axes'), number(8, 1), number(20, 7)),
    part(5, text(1, 'keepdims'), number(3, 0), number(20, 2)),
  );
  const tensor = (name: string, ...sides: number[][]) =>
    message(text(1, name), part(2, part(1, number(1, 1), part(2, ...sides.map((side) => part(1, side))))));
  const [one, height, width] = [number(1, 1), text(2, 'h'), text(2, 'w')];
  const graph = message(
    part(1, meanOverColours),
    text(2, 'g'),
    part(11, tensor('picture', one, number(1, 3), height, width)),
    part(12, tensor('depth', one, height, width)),
  );
  return Uint8Array.from(message(number(1, 7), part(7, graph), part(8, number(2, 13))));
}

// Fields of the format's binary records; every number and length here fits into seven bits or two bytes.
const message = (...fields: number[][]) => fields.flat();
const size = (length: number) => (length < 128 ? [length] : [(length & 127) | 128, length >> 7]);
const tag = (field: number, kind: number) => size((field << 3) | kind);
const number = (field: number, value: number) => [...tag(field, 0), value];
const part = (field: number, ...content: number[][]) => {
  const bytes = content.flat();
  return [...tag(field, 2), ...size(bytes.length), ...bytes];
};
const text = (field: number, value: string) => part(field, [...Buffer.from(value)]);
