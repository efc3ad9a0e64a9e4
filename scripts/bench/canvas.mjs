/*
 * Measures panning, zooming and dragging over 1000 steps each. `setUpPage` clones the board once
 * its pictures are loaded, and `repeat` drives board and clone by the same loop: the real board
 * gets pointer and wheel events, the clone has its styles and lines written directly. Each run
 * needs its `before` first, which resets the view and holds the mouse button down where the moves
 * begin.
 */
import { startService } from '../../service/service.ts';
import { CanvasPage } from '../../tests/canvas/canvas-page.ts';
import { putLargeCanvas } from '../../tests/canvas/canvas-rows.ts';
import { launchProgram } from '../../tests/program/launch.ts';

const title = '两百张商品图';
/** Between the bars, above the first row of cards. */
const emptyPlace = { x: 600, y: 122 };

/** Moves on a board of 200 pictures. Bare is a copy of its elements, without the program, that is moved alike. */
export async function prepare() {
  const service = await startService({ samples: 'service/samples' });
  putLargeCanvas(service);
  const program = await launchProgram({ service, entry: 'dist/host/chromium.js' });
  const canvas = new CanvasPage(program);
  const { page } = canvas;
  await canvas.open(title);
  await canvas.card('商品图 200').waitFor({ state: 'attached' });
  await page.waitForFunction(() => [...document.querySelectorAll('article img')].every((image) => image.complete));
  await page.evaluate(setUpPage);

  const press = async ({ x, y }, button = 'left') => {
    // The run before leaves its button held, left or middle, so both are let go before the click
    // on the reset button.
    await page.mouse.up();
    await page.mouse.up({ button: 'middle' });
    await page.getByRole('button', { name: '重置' }).click();
    await page.mouse.move(x, y);
    // A made-up pointer can't be captured, so the press is a real one.
    await page.mouse.down({ button });
  };
  const pressCard = async () => {
    // This first press is for its reset: the card is then measured where the second reset puts it
    // again. A card found at 300, 200 is pressed at 400, 260.
    await press(emptyPlace);
    const { x, y } = await canvas.placeOf('商品图 2');
    await press({ x: x + 100, y: y + 60 });
  };
  const own = (move) => () => page.evaluate((name) => window.bench.own(name), move);
  const bare = (move) => () => page.evaluate((name) => window.bench.bare(name), move);

  return {
    measurements: [
      { name: 'panning, 1000 steps', before: () => press(emptyPlace, 'middle'), own: own('pan'), bare: bare('pan') },
      { name: 'zooming, 1000 steps', before: () => press(emptyPlace), own: own('zoom'), bare: bare('zoom') },
      { name: 'dragging a card, 1000 steps', before: pressCard, own: own('drag'), bare: bare('drag') },
    ],
    async cleanUp() {
      await program.closeWindow();
      await service.stop();
    },
  };
}

/** Runs in the page. Frames would hide what a step costs, so none is waited for and nothing is drawn meanwhile. */
function setUpPage() {
  const steps = 1000;
  const board = document.querySelector('[data-tool]');
  // Cloning leaves out listeners added by script, so the program doesn't react to the copy.
  const copy = board.cloneNode(true);
  // The real mouse reaches the real board.
  Object.assign(copy.style, { position: 'fixed', inset: '48px 0 0', pointerEvents: 'none' });
  copy.ariaHidden = 'true';
  document.body.append(copy);

  let pointerId = 1;
  // The made-up moves must carry the id of the real press, or they would belong to another
  // pointer.
  board.addEventListener('pointerdown', (event) => {
    pointerId = event.pointerId;
  });
  // A message ends the current task and lets queued work run, without the minimum delay that
  // browsers put on nested timeouts.
  const turn = () =>
    new Promise((resolve) => {
      const { port1, port2 } = new MessageChannel();
      port1.onmessage = resolve;
      port2.postMessage(undefined);
    });
  async function repeat(step, card) {
    document.body.style.opacity = '0';
    for (let index = 0; index < steps; index++) {
      // Keeps the pointer within 300 pixels: step 299 is at 899, 499, and step 300 is back at 600,
      // 200.
      step(index % 300);
      await turn();
      // Reading the box forces the pending layout now, so that every step pays for its own.
      card.getBoundingClientRect();
    }
    document.body.style.opacity = '';
  }

  const cardIn = (element) => element.querySelector('[data-canvas-node-shell-id="picture-1"]');
  const layer = copy.firstElementChild;
  const card = cardIn(copy);
  const lines = [...copy.querySelectorAll('[data-edge-id="edge-1"] path, [data-edge-id="edge-0"] path')];
  const movePointer = (index) =>
    board.dispatchEvent(
      new PointerEvent('pointermove', { pointerId, bubbles: true, clientX: 600 + index, clientY: 200 + index }),
    );
  const own = {
    pan: movePointer,
    drag: movePointer,
    zoom: (index) => {
      const place = { clientX: 600, clientY: 400 };
      // Odd steps scroll by 1 and even ones by -1, so the zoom swings back and forth instead of
      // running to a limit.
      board.dispatchEvent(
        new WheelEvent('wheel', { ...place, deltaY: index % 2 ? 1 : -1, bubbles: true, cancelable: true }),
      );
    },
  };
  const bare = {
    pan: (index) => {
      layer.style.transform = `translate(${index}px, ${index}px) scale(1)`;
      copy.style.backgroundPosition = `${index}px ${index}px`;
    },
    drag: (index) => {
      card.style.transform = `translate(${index}px, ${index}px)`;
      for (const line of lines) line.setAttribute('d', `M${index} ${index}C400 200 500 300 600 400`);
    },
    zoom: (index) => {
      // Even steps scale to 1.2, with a shift of -24 pixels and a grid of 19.2. Odd ones go back
      // to 1, 0 and 16.
      const zoom = index % 2 ? 1 : 1.2;
      layer.style.transform = `translate(${-120 * (zoom - 1)}px, 0) scale(${zoom})`;
      copy.style.backgroundSize = `${16 * zoom}px ${16 * zoom}px`;
    },
  };
  // The real card is looked up for each run, in case the program has replaced its element. That of
  // the copy stays the same.
  window.bench = { own: (move) => repeat(own[move], cardIn(board)), bare: (move) => repeat(bare[move], card) };
}
