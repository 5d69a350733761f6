// Built by packages/studio/page-scripts/build.mjs from canvas-harness there; not written by hand.
"use strict";
// The function keeps its names out of the page's global scope; only the assignment at its end
// publishes any. React is read from the global object right away, so it has to be loaded before
// this script.
(() => {
  // canvas/react.ts
  var React = globalThis.React;
  var h = React.createElement;

  // canvas/board-hosts.ts
  var FAILURE_STYLE = {
    padding: 16,
    font: "13px/1.4 system-ui, -apple-system, sans-serif",
    color: "#8a2d2d"
  };
  // React offers getDerivedStateFromError to class components only, hence a class here. Wrapped
  // around a single artboard, it confines a rendering error to that artboard, and the others stay
  // on the board.
  var ArtboardBoundary = class extends React.Component {
    state = {};
    static getDerivedStateFromError(error) {
      // Anything can be thrown, so other values become text. Even a thrown undefined turns into
      // "undefined", which render still tells apart from a state without a failure.
      return { failure: error instanceof Error ? error.message : String(error) };
    }
    render() {
      const { failure } = this.state;
      // The comparison is with undefined rather than by truthiness, so an error with an empty
      // message still counts as a failure.
      return failure === void 0 ? this.props.children : h("div", { "data-quorvane-error": failure, style: FAILURE_STYLE }, failure);
    }
  };
  // The key is the section's id and the artboard's id joined by a slash, such as "home/login". The
  // first match wins, and an unknown key gives undefined, which leaves its host empty.
  var artboardContent = (sections, key) => sections.flatMap((section) => section.artboards.map(({ id, content }) => ({ key: `${section.id}/${id}`, content }))).find((artboard) => artboard.key === key)?.content;
  function BoardHosts({ hosts, sections }) {
    // A layout effect runs once the host elements are in the DOM, so listeners can find them when
    // the event arrives. The empty dependency list limits it to mounting; later renders don't
    // announce again.
    React.useLayoutEffect(() => {
      window.dispatchEvent(new Event("quorvane:hosts-ready"));
    }, []);
    return h(
      React.Fragment,
      null,
      hosts.map(
        ({ id, section, artboard, x, y, width, height, chrome }) => h(
          "div",
          {
            key: id,
            "data-quorvane-screen": id,
            "data-inert": "",
            "data-quorvane-device": chrome ? JSON.stringify(chrome) : void 0,
            style: {
              position: "absolute",
              left: x,
              top: y,
              width,
              height,
              overflow: "hidden",
              background: "transparent",
              boxShadow: "none",
              contain: "layout paint style"
            }
          },
          h(ArtboardBoundary, null, artboardContent(sections, `${section}/${artboard}`))
        )
      )
    );
  }

  // ../../../src/shared/studio/record.ts
  var isRecord = (value) => typeof value === "object" && value !== null && !Array.isArray(value);

  // canvas/collect-sections.ts
  var DCSection = (_) => null;
  // The marker components draw nothing. Their props are read from the element tree and they are
  // recognised by function identity, so each has to remain a distinct function.
  var DCArtboard = (_) => null;
  var DCPostIt = (_) => null;
  var DEFAULT_SIZE = { width: 390, height: 844 };
  var KEY_SEPARATOR = "";
  // Numbers count as text, so an id of 0 becomes the usable "0". Other values give undefined,
  // which lets the fallbacks after it apply.
  var text = (value) => typeof value === "string" || typeof value === "number" ? String(value) : void 0;
  var list = (value) => Array.isArray(value) ? value : [];
  // Only own properties are read, so an id such as "constructor" can't pick up something
  // inherited. A value that is no record gives undefined, so nested calls work without a saved
  // arrangement.
  var own = (record, key) => isRecord(record) && Object.hasOwn(record, key) ? record[key] : void 0;
  // Opens nested fragments and keeps the order of the children. Other components are not rendered
  // here, so a marker that a custom component would return is not found.
  function flattened(children) {
    const found = [];
    React.Children.forEach(children, (child) => {
      if (child === null || child === void 0 || typeof child === "boolean") return;
      if (React.isValidElement(child) && child.type === React.Fragment)
        found.push(...flattened(child.props.children));
      else found.push(child);
    });
    return found;
  }
  var markers = (children, type) => flattened(children).filter(
    (child) => React.isValidElement(child) && child.type === type
  );
  var collectSections = (children, arrangement) => markers(children, DCSection).flatMap(({ props }) => {
    const id = text(props.id) || text(props.title);
    // A section with neither id nor title is left out, because nothing could address it or look up
    // its saved arrangement.
    return id ? [sectionOf(id, props, own(own(arrangement, "sections"), id))] : [];
  });
  function sectionOf(id, props, saved) {
    const artboards = markers(props.children, DCArtboard).flatMap(({ props: artboard }) => {
      const artboardId = text(artboard.id) || text(artboard.label);
      if (!artboardId) return [];
      // A saved label comes before the one in the source, and the id is the last resort. With ?? a
      // saved empty label still counts, whereas the id above uses || and passes over empty text.
      const label = text(own(own(saved, "labels"), artboardId)) ?? text(artboard.label) ?? artboardId;
      const size = sizeOf(artboard);
      return [{ id: artboardId, label, ...size, content: artboard.children }];
    });
    const title = text(own(saved, "title")) ?? text(props.title);
    const subtitle = text(props.subtitle);
    return {
      id,
      ...title !== void 0 && { title },
      ...subtitle !== void 0 && { subtitle },
      artboards: arranged(artboards, saved),
      notes: markers(props.children, DCPostIt).flatMap(
        (note) => flattened(note.props.children).flatMap((child) => text(child) ?? [])
      )
    };
  }
  // Applies saved hiding and order. With sources a, b, c, a saved order of c and b hidden, the
  // result is c, a. Hiding counts only while the source ids and their order match the saved key;
  // after a change all artboards show again, though the saved order still applies.
  function arranged(artboards, saved) {
    const sourceKey = artboards.map(({ id }) => id).join(KEY_SEPARATOR);
    const hidden = own(saved, "srcKey") === sourceKey ? list(own(saved, "hidden")) : [];
    const shown = artboards.filter(({ id }) => !hidden.includes(id));
    const order = list(own(saved, "order"));
    const first = order.flatMap((id) => shown.find((artboard) => artboard.id === id) ?? []);
    // The set keeps the first occurrence of each artboard object, so the ordered ones lead, the
    // rest follow in source order, and an id saved twice appears once.
    return [.../* @__PURE__ */ new Set([...first, ...shown])];
  }
  function sizeOf({ width, height }) {
    // Zero, NaN and texts such as "100%" fall back to the default size.
    const size = (value, fallback) => typeof value === "number" && value ? value : fallback;
    return { width: size(width, DEFAULT_SIZE.width), height: size(height, DEFAULT_SIZE.height) };
  }

  // canvas/static-board.ts
  var MUTED = "#6b6258";
  var StaticBoard = ({ sections }) => h(
    "div",
    {
      style: {
        boxSizing: "border-box",
        minHeight: "100vh",
        padding: 48,
        background: "#f0eee9",
        fontFamily: "system-ui, -apple-system, sans-serif"
      }
    },
    sections.map(
      ({ id, title, subtitle, artboards }, index) => h(
        "section",
        { key: id, style: { marginTop: index ? 64 : 0 } },
        title && h("h2", { style: { margin: 0, fontSize: 20 } }, title),
        subtitle && h("p", { style: { margin: 0, color: MUTED } }, subtitle),
        h(
          "div",
          { style: { display: "flex", flexWrap: "wrap", alignItems: "flex-start", gap: 48, marginTop: 20 } },
          artboards.map(
            (artboard) => h(
              "figure",
              { key: artboard.id, style: { width: artboard.width, margin: 0 } },
              h("figcaption", { style: { marginBottom: 8, fontSize: 13, color: MUTED } }, artboard.label),
              h(
                "div",
                {
                  style: {
                    position: "relative",
                    width: artboard.width,
                    height: artboard.height,
                    overflow: "hidden",
                    borderRadius: 24,
                    background: "#fff",
                    boxShadow: "0 10px 30px rgba(50,35,20,.12)"
                  }
                },
                h(ArtboardBoundary, null, artboard.content)
              )
            )
          )
        )
      )
    )
  );

  // canvas-harness.ts
  var page = globalThis;
  // Read once as the script runs, so the mode must be set before then; later changes of the
  // property go unnoticed.
  var mode = page.__quorvaneCanvasMode;
  function DesignCanvas({ children }) {
    if (mode && "probe" in mode && mode.probe === true) {
      // Content is taken out, so that the registry holds only texts and sizes and no React
      // elements. Only this branch applies the saved arrangement.
      const sections2 = collectSections(children, mode.state).map((section) => ({
        ...section,
        artboards: section.artboards.map(({ content, ...artboard }) => artboard)
      }));
      page.__quorvaneCanvasRegistry = { sections: sections2 };
      return null;
    }
    // Collected without an arrangement, so an artboard that is hidden there can still be found by
    // its key.
    const sections = collectSections(children);
    if (mode && "artboard" in mode && typeof mode.artboard === "string")
      return h(
        "div",
        { style: { position: "absolute", inset: 0, overflow: "hidden" } },
        artboardContent(sections, mode.artboard)
      );
    if (mode && "board" in mode && Array.isArray(mode.board))
      return h(BoardHosts, { hosts: mode.board, sections });
    return h(StaticBoard, { sections });
  }
  var Nothing = () => null;
  // Pages use these names as globals. The tweak controls draw nothing, but a design that mentions
  // them still renders.
  Object.assign(globalThis, {
    DesignCanvas,
    DCSection,
    DCArtboard,
    DCPostIt,
    TweaksPanel: Nothing,
    TweakSection: Nothing,
    TweakRow: Nothing,
    TweakSlider: Nothing,
    TweakToggle: Nothing,
    TweakRadio: Nothing,
    TweakSelect: Nothing,
    TweakText: Nothing,
    TweakNumber: Nothing
  });
})();
